/*
 * Checks the main menu by the ids of its disabled and hidden entries, then the reasons in the
 * tooltips, then which header entries are visible. The ids are compared in menu order, so moving
 * an entry can fail a case as well.
 */
import { expect, it } from 'vitest'
import { buildHeaderMenu, buildMainMenu, type MainMenuInput } from './menus'

/**
 * Leaves the key readable in place of a translation: connectToView with the page name planDeploy
 * becomes "connectToView(planDeploy)".
 */
const t = (key: string, values?: Record<string, unknown>) =>
  key.replace('railNavigation.', '') + (values ? `(${values.pageName})` : '')

const unconnected: MainMenuInput = {
  isConnectedInstrument: false,
  isVirtual: false,
  isSupportedInstrument: true,
  isNetworkInstrument: false,
  showAdvanced: false,
  showDeveloper: false,
}
const connected = { ...unconnected, isConnectedInstrument: true }
/**
 * Advanced mode is on, so diagnostics is visible and can be seen to be locked.
 */
const networkPellix = { ...connected, instrumentType: 'pellix2', isNetworkInstrument: true, showAdvanced: true }
/**
 * The entries that need an instrument which takes commands. Download and maintenance aren't among
 * them: they ask only for a connection.
 */
const commandPages = ['planning', 'calibration', 'testInstrument', 'diagnostics']

// The first list holds the disabled ids, the second the hidden ones. An entry can be in both, like
// diagnostics with nothing connected.
it.each<[string, MainMenuInput, string[], string[]]>([
  [
    'nothing connected',
    unconnected,
    ['planning', 'calibration', 'testInstrument', 'diagnostics', 'downloadData', 'maintenance'],
    ['diagnostics'],
  ],
  ['a virtual instrument', { ...connected, isVirtual: true }, ['testInstrument'], ['diagnostics']],
  ['a Pellix on the network', networkPellix, commandPages, ['CTD']],
  ['the same for developers', { ...networkPellix, showDeveloper: true }, [], ['CTD']],
  ['a Pellix on a serial line', { ...networkPellix, isNetworkInstrument: false }, [], ['CTD']],
  ['a generic instrument', { ...connected, isSupportedInstrument: false }, commandPages, ['diagnostics']],
])('offers what works with %s', (_, input, disabled, hidden) => {
  // A new menu for each case, as the builder works out every state from its input.
  const menu = buildMainMenu(t, input)
  expect(menu.filter(({ isDisabled }) => isDisabled).map(({ id }) => id)).toEqual(disabled)
  expect(menu.filter(({ isHidden }) => isHidden).map(({ id }) => id)).toEqual(hidden)
})

it('says why an entry is disabled', () => {
  const tooltips = (input: MainMenuInput) =>
    Object.fromEntries(buildMainMenu(t, input).map(({ id, disabledTooltip }) => [id, disabledTooltip]))
  expect(tooltips(unconnected)).toMatchObject({
    planning: 'connectToView(planDeploy)',
    maintenance: 'connectToView(maintenance)',
  })
  // Download is enabled here and has its tooltip all the same: the text is filled in whether or
  // not it is needed.
  expect(tooltips(networkPellix)).toMatchObject({
    calibration: 'requiresSerialConnection(calibrate)',
    downloadData: 'connectToView(downloadData)',
  })
})

it('offers either to disconnect or to load a virtual instrument', () => {
  // The empty object takes the place of the label component, which the builder only passes on.
  const shown = (isConnected: boolean) =>
    buildHeaderMenu(t, isConnected, {})
      .filter(({ isHidden }) => !isHidden)
      .map(({ id }) => id)
  expect(shown(false)).toEqual(['connection', 'virtual'])
  expect(shown(true)).toEqual(['connection', 'disconnect'])
})
