import { compareVersions } from '@/base/versions'
import type { SensorConfigGroup, SensorConfigTree } from '@/records/orvex/sensor-config'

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
  const faults = {
    hasFWBug: !compassAlreadyCorrected && sensor === 'J-1' && isIn(...zSignVersions),
    hasSWBug: !compassAlreadyCorrected && developerMode && isHardIronSet && hadWrongHardIronSign,
    hasFWMagTempBug: (sensor === 'J-1' || sensor === 'J-2') && isIn(...temperatureVersions),
    hasZCellBug: /z-cell/i.test(product) && isIn(['10000.1', '10003.0']) && readZCellFlag(tree) === 1,
  }
  return { hasBug: Object.values(faults).includes(true), ...faults }
}

export function readHardIronOffsets(tree: SensorConfigTree): HardIronOffsets {
  const user = findGroup(tree, 'GETUSER')
  if (!user) throw new Error('GETUSER not found in dataset')
  const { HX = 0, HY = 0, HZ = 0 } = user
  return { HX: Number(HX), HY: Number(HY), HZ: Number(HZ) }
}

export function readFirmwareVersion(tree: SensorConfigTree) {
  const hardware = findGroup(tree, 'GETHW')
  return hardware && { major: hardware.FW, minor: hardware.FWMINOR }
}

export const readCompassSensor = (tree: SensorConfigTree) => findGroup(tree, 'GETHW')?.SENSOR

export const readZCellFlag = (tree: SensorConfigTree) => findGroup(tree, 'GETAVG')?.ZCELL

export const firmwareVersionText = (major: number | string, minor: number | string) => `${major}.${minor}.0`

/** A malformed version lies in no range. */
function versionSatisfies(version: string, [first, mended]: VersionRange): boolean {
  const compareWith = (bound: string) => compareVersions(version, bound, { zeroExtend: true })
  return compareWith(first) >= 0 && compareWith(mended) < 0
}

function findGroup(tree: SensorConfigTree, command: string): SensorConfigGroup | undefined {
  const entry = tree[command] as SensorConfigTree[string] | undefined
  return Array.isArray(entry) ? entry[0] : entry
}
