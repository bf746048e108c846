/*
 * Checks the status line for one state of the connection after another. Each case lays its few
 * differences over a state with nothing connected, and the whole line is compared, so a segment
 * that shows up where it shouldn't fails the case too.
 */
import { expect, it } from 'vitest'
import { formatStatusLine, type StatusLineInput } from './status-line'

/**
 * Complete by itself, so a case names only what differs from it.
 */
const nothing: StatusLineInput = {
  showAdvanced: false,
  showDeveloper: false,
  isDesktop: true,
  swVersionString: '2.10.107(e)',
  isConnectedDevice: false,
  commandLineOnly: false,
  connectionType: 'UNCONNECTED',
  baudRate: 115200,
  hasInstrument: false,
  eState: 'unconnected',
  connectedTo: 'unconnected',
}
const serial = { isConnectedDevice: true, connectionType: 'UART', portName: 'COM3' }
/**
 * Only the instrument, without a link: a case that uses it without the serial part shows no port,
 * as after a reboot.
 */
const ondrel2 = {
  hasInstrument: true,
  connectedTo: 'instrument',
  eState: 'Command',
  id: 'Ondrel2',
  headId: '1234',
  type: 'ondrel2',
  family: 'ORVEX',
  fwVersion: { dsp: 10003, dspMinor: 9, fpga: 1, bootLoader: 1 },
  hwVersion: { boardDigital: '4', boardAnalog: '3', boardInterface: '1', boardSensor: '1' },
}
const live = { ...serial, ...ondrel2 }
/**
 * The explicit undefined matters: it overwrites the board revisions taken over from the live
 * instrument. The version is a text here, not numbers.
 */
const pellix = { ...live, id: 'Pellix2', type: 'pellix2', hwVersion: undefined, fwVersion: { str: '1.4.2' } }

/**
 * Name, what differs, and the expected line up to our own version, which the test adds itself.
 */
const cases: [string, Partial<StatusLineInput>, string][] = [
  ['nothing connected', {}, 'No instrument connected | '],
  ['both modes', { showAdvanced: true, showDeveloper: true }, 'AD | No instrument connected | '],
  ['command line only', { ...serial, commandLineOnly: true }, 'Command connection | COM3 115200 baud | '],
  ['a live instrument', live, 'Ondrel2 Gen2 1234 | COM3 115200 baud | FW 10003_9 | HW(D/A) 4/3 | '],
  ['outside the desktop shell', { ...live, isDesktop: false }, 'Ondrel2 Gen2 1234 | FW 10003_9 | HW(D/A) 4/3 | '],
  [
    'a network link',
    { ...pellix, connectionType: 'NETWORK', host: 'pellix.local' },
    'Pellix2 Gen2 1234 | pellix.local | FW 1.4.2 | ',
  ],
  [
    'a virtual instrument',
    { hasInstrument: true, connectedTo: 'virtual', id: 'Veyra1000', type: 'veyra', family: 'ORVEX' },
    'Veyra1000 | Virtual | ',
  ],
  ['a reboot after an upgrade', { ...ondrel2, fwVersion: undefined, hwVersion: undefined }, 'Ondrel2 Gen2 1234 | '],
  ['invalid firmware', { ...live, eState: 'Bootloader' }, 'Instrument has invalid firmware | '],
  ['invalid Pellix firmware', { ...pellix, eState: 'Bootloader' }, 'Instrument has invalid firmware | FW 1.4.2 | '],
  [
    'unread firmware',
    { ...live, fwVersion: { dsp: -1 }, hwVersion: undefined },
    'Ondrel2 Gen2 1234 | COM3 115200 baud | FW unknown | ',
  ],
]

it.each(cases)('tells of %s', (_, input, expected) => {
  const line = formatStatusLine({ ...nothing, ...input })
  // Empty parts leave double spaces behind, so runs of white space are made one before comparing;
  // the cases fix the words and their order, not the spacing.
  expect(line.replace(/\s+/g, ' ').trim()).toBe(`${expected}SW 2.10.107(e) |`)
})
