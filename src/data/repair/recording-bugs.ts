import { compareVersions } from '@/base/versions'
import { findConfigGroup, readZCellFlag, type SensorConfigTree } from '@/records/orvex/sensor-config'

/** The known faults of a recording. */
export interface RecordingBugs {
  /** Any of the others. */
  hasBug: boolean
  /** The firmware gave the magnetometer's Z axis the wrong sign. */
  hasFWBug: boolean
  /** The software stored the hard-iron offsets with the wrong sign. */
  hasSWBug: boolean
  /** The firmware did not compensate the magnetometer's drift with temperature. */
  hasFWMagTempBug: boolean
  /** The firmware exchanged the two components of the z-cell. */
  hasZCellBug: boolean
  /** No fault: an earlier repair has given the magnetometer's Z axis its right sign. */
  isZSignMended: boolean
}

export interface HardIronOffsets {
  HX: number
  HY: number
  HZ: number
}

export const noBugs: RecordingBugs = {
  hasBug: false,
  hasFWBug: false,
  hasSWBug: false,
  hasFWMagTempBug: false,
  hasZCellBug: false,
  isZSignMended: false,
}

/** Firmware versions from the first with a fault to the first without it. */
type VersionRange = readonly [first: string, mended: string]

const zSignVersions: VersionRange[] = [
  ['9000.0', '9001.7'],
  ['2000.0', '2216.14'],
  ['3000.0', '3057.8'],
  ['7000.0', '7025.13'],
]
const temperatureVersions: VersionRange[] = [
  ['9000.0', '9002.5'],
  ['2000.0', '2217.7'],
  ['3000.0', '3057.12'],
  ['7000.0', '7026.1'],
]

/** The hard-iron fault is looked for in developer mode only. */
export function detectRecordingBugs(
  tree: SensorConfigTree,
  compassAlreadyCorrected: boolean,
  developerMode: boolean,
): RecordingBugs {
  const firmware = readFirmwareVersion(tree)
  if (!firmware) return noBugs
  const version = firmwareVersionText(firmware.major, firmware.minor)
  const isIn = (...ranges: VersionRange[]) => ranges.some(range => versionSatisfies(version, range))
  const sensor = readCompassSensor(tree)
  const isHardIronSet = Object.values(readHardIronOffsets(tree)).some(offset => offset !== 0)
  const product = String(tree.ID.STR)
  const hadWrongHardIronSign =
    isIn(['9000.0', '9001.7']) ||
    (/Ondrel|2D Horizontal/.test(product) && isIn(['10000.1', '10002.9'])) ||
    (product.includes('2D 400') && isIn(['10000.1', '10002.2']))
  const hadWrongZSign = sensor === 'J-1' && isIn(...zSignVersions)
  const faults = {
    hasFWBug: !compassAlreadyCorrected && hadWrongZSign,
    hasSWBug: !compassAlreadyCorrected && developerMode && isHardIronSet && hadWrongHardIronSign,
    hasFWMagTempBug: (sensor === 'J-1' || sensor === 'J-2') && isIn(...temperatureVersions),
    hasZCellBug: /z-cell/i.test(product) && isIn(['10000.1', '10003.0']) && readZCellFlag(tree) === 1,
  }
  const isZSignMended = compassAlreadyCorrected && hadWrongZSign
  return { hasBug: Object.values(faults).includes(true), ...faults, isZSignMended }
}

export function readHardIronOffsets(tree: SensorConfigTree): HardIronOffsets {
  const user = findConfigGroup(tree, 'GETUSER')
  if (!user) throw new Error('GETUSER not found in dataset')
  const { HX = 0, HY = 0, HZ = 0 } = user
  return { HX: Number(HX), HY: Number(HY), HZ: Number(HZ) }
}

export function readFirmwareVersion(tree: SensorConfigTree) {
  const hardware = findConfigGroup(tree, 'GETHW')
  return hardware && { major: hardware.FW, minor: hardware.FWMINOR }
}

export const readCompassSensor = (tree: SensorConfigTree) => findConfigGroup(tree, 'GETHW')?.SENSOR

export const firmwareVersionText = (major: number | string, minor: number | string) => `${major}.${minor}.0`

/** A malformed version lies in no range. */
function versionSatisfies(version: string, [first, mended]: VersionRange): boolean {
  const compareWith = (bound: string) => compareVersions(version, bound, { zeroExtend: true })
  return compareWith(first) >= 0 && compareWith(mended) < 0
}
