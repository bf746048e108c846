/** Modes, starting, saving and the functions of the firmware updater. */
import { confirmationCode } from '../common-parameters'
import { action, bare, binaryAction, date, entry, flag, get, num, oneOf, read, required, set, stream, text } from '../notation'
import type { CommandParameter } from '../types'

/**
 * Builds the twelve groups that saving and resetting have in common; the caller supplies the
 * eighth, the only one in which the two commands differ. It is passed in rather than appended so
 * that it keeps its place between 'PTP' and 'USER'. The groups are bare parameters, so naming one
 * selects it whatever its value: { average: false } still sends 'AVG'. To leave a group out, a
 * caller has to omit its key. Every call returns a new array, so the two entries share no list.
 */
const settingsGroups = (eighth: CommandParameter) => [
  bare('allConfiguration', 'CONFIG'),
  bare('average', 'AVG'),
  bare('instrument', 'INST'),
  bare('telemetryAverage', 'TMAVG'),
  bare('plan', 'PLAN'),
  bare('burst', 'BURST'),
  bare('precisionTimeProtocol', 'PTP'),
  eighth,
  bare('userCalibration', 'USER'),
  bare('telemetryBurst', 'TMBURST'),
  bare('altimeterTelemetry', 'TMALTI'),
  bare('dvl', 'DVL'),
]

/**
 * The third argument of a command replaces its usual response parser, as for 'INQ' and 'DEPLOY',
 * which are answered with a number, not a bare OK. The listed modes run from 1 to 12 without 7,
 * and they are numbers, so the text '1' does not match. `required` copies the shared confirmation
 * code before marking it, so the reboot entry keeps the unmarked original. The two binary actions
 * must not be turned into plain actions: they would then be sent with a line end and wait for an
 * OK in place of the two-byte acknowledgement. 'INVALIDATE FIRMWARE' is a single keyword
 * containing a space.
 */
export const controlCommands = {
  inquireState: entry([read('inquireState', 'INQ', 'numberOK')]),
  getInstrumentState: entry(
    [get('getState', 'GETSTATE')],
    [
      oneOf('mode', 'MODE', [1, 2, 3, 4, 5, 6, 8, 9, 10, 11, 12]),
      num('deploymentTime', 'DEPTIME'),
      num('measurementTime', 'MEASTIME'),
      date('currentInstrumentTime', 'CURRTIME'),
      oneOf('wakeUpReason', 'WAKEUP', [0, 1, 2, 3, 4]),
      flag('internalProcessing', 'INTPROC'),
    ],
  ),
  commandMode: entry([action('commandMode', 'MC', 'multipleLinesStringOK')]),
  measurementMode: entry([action('measurementMode', 'CO')]),
  retrievalMode: entry([action('retrievalMode', 'RM')]),
  /** Plan 0 is the primary, 1 the secondary. */
  startInstrument: entry([set('start', 'START')], [oneOf('plan', 'PLAN', [0, 1])]),
  deployInstrument: entry([set('deploy', 'DEPLOY', 'numberOK')], [date('time', 'TIME')]),
  triggerMeasurement: entry([set('trigger', 'TRIG')], [num('id', 'ID')]),
  startCompassContinuous: entry([stream('startCompassContinuous', 'COMPASSCONT')], [num('numberForAverage', 'NAVG'), text('saveToFile', 'FN')]),
  startSensorContinuous: entry([stream('startSensorContinuous', 'SENSORCONT', 'multipleValuesOK')], [num('setResistanceRef', 'REF'), num('dly', 'DLY')]),
  /** Needed on network links. */
  dopplerWakeUp: entry([set('bbpWakeUp', 'BBPWAKEUP')]),
  powerDown: entry([action('powerDown', 'POWERDOWN')]),
  secReboot: entry([set('secReboot', 'SECREBOOT')], [confirmationCode]),
  saveSettings: entry([set('saveSettings', 'SAVE')], settingsGroups(bare('telemetryBottomTrack', 'TMBT'))),
  /** Bottom track here, its telemetry when saving. */
  reloadDefault: entry([set('setDefault', 'SETDEFAULT')], settingsGroups(bare('bottomTrack', 'BT'))),
  /** Enters the bootloader. */
  eeMode: entry([binaryAction('eeMode', 'EE')]),
  /** Makes the bootloader accept a firmware image. */
  writeFirmwareMode: entry([binaryAction('wfMode', 'WF')]),
  invalidateFirmware: entry([set('invalidateFirmware', 'INVALIDATE FIRMWARE')], [required(confirmationCode)]),
  validateFirmware: entry([action('validateFirmware', 'VALIDATEFW', 'stringOK')]),
  ledBlink: entry([action('ledBlink', 'LEDBLINK')]),
  writeTagOutput: entry([set('addTag', 'TAG')], [text('string', 'STR'), flag('addTime', 'CLK')]),
  receiveModeOn: entry([action('receiveModeOn', 'TESTRXON')]),
  oscilloscope: entry([set('setOscilloscope', 'SETOSCILLOSCOPE'), get('getOscilloscope', 'GETOSCILLOSCOPE')], [flag('enable', 'EN')]),
  powerHardware: entry(
    [set('setPowerHardware', 'SETPWRHW'), get('getPowerHardware', 'GETPWRHW')],
    [
      flag('enable5V3Voltage', '5V3'),
      flag('fpgaPowerOn', 'FPGA_PWRON'),
      flag('transmitter12VOn', '12V_TX_ON'),
      flag('transmitterBoostOn', 'TX_BOOST_ON_X'),
      flag('transmitterPowerOn', 'TX_POWER_ON'),
      flag('transmitterCurrentMeasurementOff', 'TX_CURRENT_MES_OFF'),
      flag('transmitterBoostPowerOn', 'TX_BOOST_POWER_ON'),
      flag('adcEnabled', 'ENB_ADC'),
      num('transmitterDacVoltage', 'TX_PWR_DAC'),
      num('transmitterBoostDacVoltage', 'TX_BOOST_DAC'),
      flag('transmitterCapacitanceChargeOn', 'TX_CAP_CHARGE_ON'),
      flag('transmitterPowerOff', 'TX_POWER_OFF'),
      flag('receiverEnabled', 'RX_EN'),
      flag('transmitterEnabled', 'TX_EN'),
    ],
  ),
}
