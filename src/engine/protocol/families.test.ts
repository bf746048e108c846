/*
 * Pins, for ten instrument families, what protocol functions put on the wire and which calls they
 * refuse. Each entry of the table pairs a family definition with calls that go out and calls that
 * throw; the suite at the end makes one protocol per entry and turns its rows into tests. Text
 * commands are compared as they stand, binary ones as hex bytes. No test changes the shared sample
 * values, so rows may be added or moved freely.
 */
import { describe, expect, it } from 'vitest'
import { toHexList } from '@/base/bytes'
import { settings } from '@/base/settings'
import {
  drusselFamily,
  dvlFamily,
  horizontalProfiler2DFamily,
  ondrel2Family,
  ondrelFamily,
  pellix2Family,
  pellixFamily,
  veyraFamily,
  welm2Family,
  welmFamily,
} from '@/commands/families'
import type { FamilyDefinition } from '@/commands/types'
import { createProtocol } from './protocol'

/**
 * The argument is unknown so that rows can also pass what a function must turn down, such as true
 * to a READ command. Functions with several parameters take an object, those with one the bare
 * value.
 */
type Call = [functionName: string, argument?: unknown]

/** What goes out, and what must not. */
interface Wire {
  family: FamilyDefinition
  /**
   * Because the line follows it, the optional argument of Call has to be written out here: a call
   * without one says undefined, or its line would slide into the argument's place.
   */
  sent: [...call: Call, line: string][]
  /**
   * The message may be just a part of the error's text, as 'month' is below, where the rest of the
   * wording does not matter.
   */
  refused: [functionName: string, argument: unknown, message: string][]
}

/**
 * A number, since the FORMAT line expects it without quotes. One more than it serves as the wrong
 * code that secReboot has to refuse.
 */
const code = settings.confirmCode
/**
 * Months count from 0 here, so 2 is March and the deploy line reads 2024-03-01. Building it in UTC
 * keeps that line the same in every time zone.
 */
const noon = new Date(Date.UTC(2024, 2, 1, 12))
/**
 * The members stand in wire order, because binary arguments carry no names. The year has two
 * digits since each field is packed as BCD: 24 becomes 2 * 16 + 4 = 36, which is hex 24, while
 * 2024 exceeds the limit of 99.
 */
const clock = { year: 24, month: 3, day: 1, hour: 12, minute: 45, second: 59 }

/**
 * Rows are chosen where families differ: setAvg sends data format 7 for one and refuses it for
 * another, and FORMAT carries its code or goes out bare. Allowed values are compared by type
 * before encoding, so setFastPressure takes 1 but not true. The last three families share one set
 * of rows and must agree byte for byte. There, numbers go out with the lowest byte first: 65536 is
 * too large for the two bytes of setMeasurementInterval, but fills the four of setWaveInterval as
 * 00:00:01:00.
 */
const wires: Wire[] = [
  {
    family: horizontalProfiler2DFamily,
    sent: [
      ['setAvg', { numCells: 20, cellSize: 1, dataFormat: 7 }, 'SETAVG,NC=20,CS=1,DF=7'],
      [
        'setClockAsString',
        { time: 'T', offset: '+00:00', timeZone: 'UTC' },
        'SETCLOCKSTR,TIME="T",OFFSET="+00:00",TZ="UTC"',
      ],
      ['getClockAsString', undefined, 'GETCLOCKSTR'],
      ['getSoftwareMetaDataLimit', undefined, 'GETSWMETALIM,SWVER'],
      ['format', code, `FORMAT,CODE=${code}`],
      ['setPlan', { filename: '' }, 'SETPLAN,FN=""'],
    ],
    refused: [
      ['setAvg', { dataFormat: 3 }, 'Parameter dataFormat can not have value 3 on this instrument'],
      ['setAvg', { powerLevel: -21 }, 'setAvg parameter powerLevel value -21 is less than the minimum value -20'],
      [
        'setTelemetryAvg',
        { inductiveModemOutput: true },
        'Parameter inductiveModemOutput does not exist for setTelemetryAvg on this instrument',
      ],
      ['erase', undefined, 'Parameter is required and none is specified'],
      ['setPlan', { filename: 'north-buoy' }, 'setPlan parameter filename contains invalid characters'],
    ],
  },
  {
    family: ondrel2Family,
    sent: [
      ['setAvgZCell', { blankingDistance: 0.2, powerLevel: -100 }, 'SETAVGZCELL,BD=0.2,PL=-100'],
      ['setDefault', { plan: true, burst: true }, 'SETDEFAULT,PLAN,BURST'],
      ['setExternalSensor', { enable: true, type: '' }, 'SETEXTSENSOR,EN=1,TYPE=""'],
      ['getPressureSensorInfo', { maxPressure: true }, 'READPRESSINFO,PMAX'],
      ['deploy', noon, 'DEPLOY,TIME="2024-03-01 12:00:00"'],
      ['addToLog', { name: 'DEPLOYMENT', message: 'Lowered' }, 'ADDLOG,NAME="DEPLOYMENT",MSG="Lowered"'],
    ],
    refused: [
      ['setBurstHR', { pulseLagBeam5: 1 }, 'Parameter pulseLagBeam5 does not exist for setBurstHR on this instrument'],
      ['saveSettings', { dvl: true }, 'Parameter dvl does not exist for saveSettings on this instrument'],
      [
        'setInstrument',
        { orientation: 'AHRS3D' },
        'Parameter orientation can not have value AHRS3D on this instrument',
      ],
      ['setInstrument', { serialProtocol: 232 }, 'Parameter serialProtocol can not have value 232 on this instrument'],
      ['addToLog', { name: 'SYS', message: 'Lowered' }, 'Parameter name can not have value SYS on this instrument'],
      ['setId', { instrumentName: 'A"\r\nFORMAT' }, 'setId parameter instrumentName contains invalid characters'],
    ],
  },
  {
    family: welm2Family,
    sent: [
      ['setBurst', { dataFormat: 3 }, 'SETBURST,DF=3'],
      ['setInstrument', { baudRate: 1250000 }, 'SETINST,BR=1250000'],
      ['setSoftwareMetaData', '1.2', 'SETSWMETA,SWVER="1.2"'],
      ['bbpWakeUp', undefined, 'BBPWAKEUP'],
    ],
    refused: [
      ['setBurst', { dataFormat: 7 }, 'Parameter dataFormat can not have value 7 on this instrument'],
      ['setSpectrumSettings', { bandwidth: 'FULL' }, 'Parameter bandwidth can not have value FULL on this instrument'],
      [
        'getHardware',
        { boardAnalog2Revision: true },
        'Parameter boardAnalog2Revision does not exist for getHardware on this instrument',
      ],
    ],
  },
  {
    family: dvlFamily,
    sent: [
      ['start', 1, 'START'],
      ['getClockInMs', { year: true, milliSeconds: true }, 'GETCLOCKMS,YEAR,MSEC'],
      ['setBottomTrack', { dataFormat: 155 }, 'SETBT,DF=155'],
      ['setAdditionalOnlineDataFormats', { bottomTrackDataRS: 0, altimeterDataA: 30 }, 'SETAODF,DFBTRS=0,DFALTIA=30'],
      ['saveSettings', { currentProfiling: true }, 'SAVE,CP'],
      ['setDefault', { currentProfilingMode: true }, 'SETDEFAULT,CP'],
      ['getClockAsString', undefined, 'GETCLOCKSTR,TIME'],
    ],
    refused: [
      ['setDvl', { profileInterval: 1 }, 'Parameter profileInterval can not have value 1 on this instrument'],
      [
        'setAdditionalOnlineDataFormats',
        { bottomTrackDataA: 155 },
        'Parameter bottomTrackDataA can not have value 155 on this instrument',
      ],
      ['getUser', { hardIronX: true }, 'Parameter hardIronX does not exist for getUser on this instrument'],
      ['getClockInMsAsString', true, 'Command GETCLOCKSTRMS can not have parameter type: READ'],
    ],
  },
  {
    family: veyraFamily,
    sent: [
      ['setExternalSensor', false, 'SETEXTSENSOR,EN=0'],
      ['getExternalSensor', undefined, 'GETEXTSENSOR,EN'],
      ['setEcho', { binsInFreq1: 1 }, 'SETECHO,NBINF1=1'],
      ['getAvg', { numPings: true, averageInterval: true }, 'GETAVG,NPING,AI'],
      ['setUserMajorAngle', { enable: true, p5: 0.5 }, 'SETUSERECHOMAJORANGLE,EN=1,P5=0.5'],
    ],
    refused: [
      ['setAvg', { dataFormat: 7 }, 'Parameter dataFormat can not have value 7 on this instrument'],
      ['setEcho', { binsInFreq1: 2 }, 'Parameter binsInFreq1 can not have value 2 on this instrument'],
      ['secReboot', code + 1, `Parameter code can not have value ${code + 1} on this instrument`],
    ],
  },
  {
    family: pellix2Family,
    sent: [
      ['start', undefined, 'START'],
      ['loadDefault', { allConfiguration: true }, 'LOADDEFAULT,CONFIG'],
      ['getCalibrationProbe', undefined, 'GETCALPROBE,SDIST'],
      ['readSwParams', undefined, 'READSWPARAMS,FC'],
      ['setSync', { enable: true, function: 'SLAVE_PPS' }, 'SETSYNC,EN=1,MODE="SLAVE_PPS"'],
      ['addToLog', 'Lowered', 'ADDLOG,MSG="Lowered"'],
    ],
    refused: [
      ['start', 1, 'Command START can not have parameter type: ACTION'],
      ['setVelocity', { samplingRate: 3 }, 'Parameter samplingRate can not have value 3 on this instrument'],
      ['listModbus', { powerOutput: '0V' }, 'Parameter powerOutput can not have value 0V on this instrument'],
      ['writeClock', { ...clock, second: undefined }, 'Parameter second is required and is not specified'],
      ['listLog', 'SYS', 'Parameter name can not have value SYS on this instrument'],
    ],
  },
  {
    family: drusselFamily,
    sent: [
      ['format', code, 'FORMAT'],
      ['download', { startAddress: 0, readLength: 2256, fileSource: 1 }, 'DOWNLOAD,SA=0,LEN=2256,SRC=1'],
      ['restoreSettings', { comm: true }, 'RESTORE,COMM'],
      ['setFastPressure', { enable: 1 }, 'SETFASTPRESSURE,EN=1'],
      ['setMission', { initialLatitude: 9999 }, 'SETMISSION,LAT=9999'],
    ],
    refused: [
      [
        'restoreSettings',
        { communication: true },
        'Parameter communication does not exist for restoreSettings on this instrument',
      ],
      ['setFastPressure', { enable: true }, 'Parameter enable can not have value true on this instrument'],
      ['setTrig', { altimeterInterval: 1 }, 'Parameter altimeterInterval can not have value 1 on this instrument'],
      ['download', { fileId: 1 }, 'Parameter startAddress is required and is not specified'],
      ['getAll', true, 'Command GETALL can not have parameter type: READ'],
    ],
  },
  ...[pellixFamily, welmFamily, ondrelFamily].map((family): Wire => ({
    family,
    sent: [
      ['remainingTimeOfAvg', undefined, '00:41'],
      ['setBaudRate', 12849, '42:52:31:32'],
      ['setMeasurementInterval', 1, '4D:49:01:00'],
      ['setWaveInterval', 65536, '57:49:00:00:01:00'],
      ['setClock', clock, '53:43:24:03:01:12:45:59'],
      ['setDeploymentConfig', Uint8Array.of(1, 2, 3), '43:43:01:02:03'],
      [
        'saveBaudRate',
        settings.saveBaudRateCode,
        toHexList(new TextEncoder().encode(`SB${settings.saveBaudRateCode}`)),
      ],
    ],
    refused: [
      ['setBaudRate', 9600, 'Parameter baud can not have value 9600 on this instrument'],
      ['setMeasurementInterval', 65536, 'Value is larger than 65,535.'],
      ['setClock', { ...clock, year: 2024 }, 'Value is larger than 99.'],
      ['setClock', { ...clock, month: 13 }, 'month'],
      ['getClock', true, 'Command RC can not have parameter type: READ'],
    ],
  })),
]

describe.each(wires)('$family.family', ({ family, sent, refused }) => {
  // Made while the tests are collected and shared by all rows of the family, so a definition that
  // throws here stops the collection instead of failing a single row.
  const protocol = createProtocol(family)
  // Calls the function by its name. A misspelt name fails in both kinds of rows, as the resulting
  // "is not a function" matches no expected message.
  const lineOf = (name: string, argument: unknown) => {
    const { commandString } = protocol[name](argument)
    // Bytes become text because toBe compares objects by identity: two arrays with equal bytes
    // would still count as different.
    return typeof commandString === 'string' ? commandString : toHexList(commandString)
  }

  it.each(sent)('%s sends its line', (name, argument, line) => {
    expect(lineOf(name, argument)).toBe(line)
  })

  // The title shows the argument too, since several rows of a family can call the same function,
  // as with setAvg.
  it.each(refused)('%s refuses %o', (name, argument, message) => {
    // The call is wrapped in a function so that expect can catch its error; called directly, it
    // would throw before expect runs. A string given to toThrow has to occur within the message,
    // not equal it.
    expect(() => lineOf(name, argument)).toThrow(message)
  })
})
