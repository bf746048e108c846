/*
 * Builds the header, main and footer entries of the rail as plain data, from a translator and the
 * state of the connection. Nothing is kept between calls and labels are translated while building,
 * so a menu must be built again when the connection, a mode or the language changes. In the main
 * menu an entry is disabled, with a reason, when the instrument can't serve it, and hidden when it
 * doesn't belong to the mode or the instrument.
 */
import type { Component } from 'vue'
import { isPellixType } from '@/base/network-identity'
import type { RailMenuItem } from '@/components'
import type { Translate } from '@/i18n/messages'

export interface MainMenuInput {
  isConnectedInstrument: boolean
  /**
   * Goes together with isConnectedInstrument: a virtual instrument that counts as connected keeps
   * every entry open except the function test.
   */
  isVirtual: boolean
  /** False for an instrument that only gave a generic name. */
  isSupportedInstrument: boolean
  isNetworkInstrument: boolean
  /**
   * Absent while no instrument is known; then the network lock can't apply and the CTD entry stays
   * visible.
   */
  instrumentType?: string
  showAdvanced: boolean
  showDeveloper: boolean
}

// The ids are the names of the routes, so that the current route marks its entry.

export function buildHeaderMenu(
  t: Translate,
  isConnectedInstrument: boolean,
  DisconnectLabel: Component,
): RailMenuItem[] {
  // Disconnect and virtual are hidden by opposite conditions, so exactly one of them is visible.
  // Disconnect has no route, as it leads to no page.
  return [
    {
      id: 'connection',
      to: { name: 'connection', params: { connectionType: 'serial' } },
      label: t('railNavigation.connection'),
      icon: { type: 'tavrel', name: 'instrument' },
    },
    {
      id: 'disconnect',
      label: t('railNavigation.disconnect'),
      icon: { type: 'toolkit', name: 'plug-circle-xmark' },
      LabelComponent: DisconnectLabel,
      isHidden: !isConnectedInstrument,
      isDividerShown: true,
    },
    {
      id: 'virtual',
      to: { name: 'virtual' },
      label: t('railNavigation.loadVirtualInstrument'),
      icon: { type: 'toolkit', name: 'head-side-goggles' },
      isHidden: isConnectedInstrument,
      isDividerShown: true,
    },
  ]
}

/**
 * Works out the locks once, then spreads them into the entries that depend on an instrument.
 * Conversion and CTD carry none and stay enabled without a connection.
 */
export function buildMainMenu(t: Translate, input: MainMenuInput): RailMenuItem[] {
  const { isConnectedInstrument, isVirtual, isSupportedInstrument, instrumentType, showAdvanced } = input
  // A Pellix does over the network only what its file server can.
  const isNetworkLocked = instrumentType === 'pellix2' && input.isNetworkInstrument && !input.showDeveloper
  // One reason is enough. An instrument with only a generic name is locked here although it is
  // connected, yet download and maintenance remain open to it.
  const isLocked = !isConnectedInstrument || !isSupportedInstrument || isNetworkLocked

  // For pages that send commands. The lock can be replaced by a stricter one: the function test
  // adds isVirtual, so it is disabled for a virtual instrument while planning is not.
  const needsCommands = (label: string, isDisabled = isLocked) => ({
    label,
    isDisabled,
    disabledTooltip: railDisabledTooltip(t, label, instrumentType),
  })
  // Weaker than needsCommands: a connection is enough, so a Pellix on the network can still
  // download. The tooltip never asks for a serial line, as that wouldn't be what is missing.
  const needsInstrument = (label: string) => ({
    label,
    isDisabled: !isConnectedInstrument,
    disabledTooltip: t('railNavigation.connectToView', { pageName: label }),
  })

  // The array order is the menu order. Hiding and disabling are independent: diagnostics is hidden
  // outside advanced mode, whatever its lock says.
  return [
    {
      id: 'planning',
      to: { name: 'planning', params: { step: 'hardware' } },
      icon: { type: 'toolkit', name: 'water-arrow-down' },
      ...needsCommands(t('railNavigation.planDeploy')),
    },
    {
      id: 'calibration',
      to: { name: 'calibration', params: { calibration: 'pressure' } },
      icon: { type: 'toolkit', name: 'sliders' },
      ...needsCommands(t('railNavigation.calibrate')),
    },
    {
      id: 'testInstrument',
      to: { name: 'testInstrument' },
      icon: { type: 'toolkit', name: 'play' },
      ...needsCommands(t('railNavigation.testInstrument'), isVirtual || isLocked),
    },
    {
      id: 'diagnostics',
      to: { name: 'diagnostics' },
      icon: { type: 'toolkit', name: 'stethoscope' },
      isHidden: !showAdvanced,
      ...needsCommands(t('railNavigation.diagnostics')),
    },
    {
      id: 'downloadData',
      to: { name: 'downloadData' },
      icon: { type: 'toolkit', name: 'file-arrow-down' },
      ...needsInstrument(t('railNavigation.downloadData')),
    },
    {
      id: 'maintenance',
      to: { name: 'maintenance', params: { maintenance: 'firmware' } },
      icon: { type: 'toolkit', name: 'screwdriver-wrench' },
      isDividerShown: true,
      ...needsInstrument(t('railNavigation.maintenance')),
    },
    {
      id: 'conversion',
      to: { name: 'conversion' },
      label: t('railNavigation.convertData'),
      icon: { type: 'toolkit', name: 'file-export' },
    },
    {
      id: 'CTD',
      to: { name: 'CTD' },
      label: t('railNavigation.externalCTD'),
      icon: { type: 'toolkit', name: 'temperature-three-quarters' },
      isHidden: instrumentType === 'pellix2',
    },
  ]
}

/**
 * Takes no connection state, so support can be reached at any time.
 */
export function buildFooterMenu(t: Translate): RailMenuItem[] {
  return [
    {
      id: 'support',
      to: { name: 'support' },
      label: t('railNavigation.support'),
      icon: { type: 'toolkit', name: 'circle-info' },
    },
  ]
}

/**
 * Names the remedy: a Pellix type is told to use the serial line, other types, or none at all, to
 * connect. The page name has to be translated already, since it is put into the sentence as it is.
 */
export function railDisabledTooltip(t: Translate, pageName: string, instrumentType?: string): string {
  const reason = isPellixType(instrumentType) ? 'requiresSerialConnection' : 'connectToView'
  return t(`railNavigation.${reason}`, { pageName })
}
