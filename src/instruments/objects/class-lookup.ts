import type { InstrumentPlatform } from '@/commands/types'
import { VirtualInstrumentBase } from '@/engine/files/instrument-base'
import { DvlInstrument, VirtualDvlInstrument } from './families/dvl'
import {
  HorizontalProfiler2DInstrument,
  VirtualHorizontalProfiler2DInstrument,
} from './families/horizontal-profiler-2d'
import { Ondrel2Instrument, VirtualOndrel2Instrument } from './families/ondrel2'
import { Pellix2Instrument, VirtualPellix2Instrument } from './families/pellix2'
import { PellixInstrument, TesselOndrelInstrument, TesselWelmInstrument } from './families/tessel'
import { VeyraInstrument, VirtualVeyraInstrument } from './families/veyra'
import { VirtualWelm2Instrument, Welm2Instrument } from './families/welm2'
import type { OrvexInstrument } from './orvex-instrument'
import type { TesselInstrument } from './tessel-instrument'
import type { SavedInstrument, VirtualOrvexInstrument } from './virtual-instruments'

export type LiveInstrument = OrvexInstrument | TesselInstrument
export type VirtualInstrument = VirtualOrvexInstrument
/** What the application can have as its current instrument. */
export type Instrument = LiveInstrument | VirtualInstrument

export function isConnectedRealInstrument(instrument: Instrument | undefined): instrument is LiveInstrument {
  return instrument !== undefined && !instrument.isVirtual && instrument.isConnected.value
}

/** Unlike `isConnected`, false from the moment at which the link begins to end. Not observable. */
export const hasOpenLink = ({ isConnected, device }: LiveInstrument) => isConnected.value && !device.isClosing

/** The families that the application is made for. Others connect in developer mode. */
export const supportedTypes: readonly string[] = ['ondrel2', 'welm2', 'pellix2', 'horizontalProfiler2D']

interface FoundClass<InstrumentClass> {
  /** The model is none of the family's list: the instrument is built with the id "Generic". */
  generic: boolean
  InstrumentClass: InstrumentClass
}

interface Models {
  readonly knownIds: readonly string[]
  readonly idRegexp: readonly RegExp[]
}

const orvexByModel = [
  VeyraInstrument,
  Ondrel2Instrument,
  Pellix2Instrument,
  Welm2Instrument,
  HorizontalProfiler2DInstrument,
  DvlInstrument,
]

const orvexByPattern = [
  VeyraInstrument,
  Pellix2Instrument,
  Ondrel2Instrument,
  Welm2Instrument,
  HorizontalProfiler2DInstrument,
  DvlInstrument,
]

const virtualClasses = [
  VirtualVeyraInstrument,
  VirtualOndrel2Instrument,
  VirtualPellix2Instrument,
  VirtualWelm2Instrument,
  VirtualHorizontalProfiler2DInstrument,
  VirtualDvlInstrument,
]

const tesselClasses = [TesselWelmInstrument, TesselOndrelInstrument, PellixInstrument]

type OrvexInstrumentClass = (typeof orvexByModel)[number]
type TesselInstrumentClass = (typeof tesselClasses)[number]
type VirtualInstrumentClass = (typeof virtualClasses)[number]

/** The class for a model id as the instrument reports it; without a platform it is taken for an Orvex one. */
export function findInstrumentClass(
  id: string | undefined,
  platform: InstrumentPlatform | 'unknown' = 'orvex',
): FoundClass<OrvexInstrumentClass | TesselInstrumentClass> {
  if (platform === 'orvex') return findOrvexInstrumentClass(id)
  if (platform === 'tessel') return findTesselInstrumentClass(id)
  throw noMatch(id)
}

export function findOrvexInstrumentClass(id: string | undefined): FoundClass<OrvexInstrumentClass> {
  return findClass(id, orvexByModel, orvexByPattern)
}

/** A saved instrument whose model is on no list has the id "Generic", and only its file's `type` tells the class. */
export function findVirtualInstrumentClass(id: string | undefined, type?: string): FoundClass<VirtualInstrumentClass> {
  const ofType = id === 'Generic' && virtualClasses.find(({ familyId }) => familyId === type)
  return ofType ? { generic: true, InstrumentClass: ofType } : findClass(id, virtualClasses, virtualClasses)
}

export function findTesselInstrumentClass(code: string | undefined): FoundClass<TesselInstrumentClass> {
  return findClass(code, tesselClasses, [])
}

/** An instrument from the parsed content of an instrument file. */
export function createVirtualInstrument(saved: unknown): VirtualInstrument {
  const isComplete =
    typeof saved === 'object' &&
    saved !== null &&
    ['creationTime', 'id', 'version'].every(name => Object.hasOwn(saved, name))
  if (!isComplete) throw new Error('Incorrect data')
  const content = saved as SavedInstrument
  if (typeof content.id !== 'string') throw new Error('Incorrect id in data')
  const { InstrumentClass } = findVirtualInstrumentClass(content.id, content.type)
  VirtualInstrumentBase.verifyConfigObject(content)
  return new InstrumentClass(content)
}

function findClass<InstrumentClass extends Models>(
  id: string | undefined,
  byModel: readonly InstrumentClass[],
  byPattern: readonly InstrumentClass[],
): FoundClass<InstrumentClass> {
  if (!id) throw new Error('Id not specified')
  const known = byModel.find(({ knownIds }) => knownIds.includes(id))
  if (known) return { generic: false, InstrumentClass: known }
  const related = byPattern.find(({ idRegexp }) => idRegexp.some(pattern => pattern.test(id)))
  if (related) return { generic: true, InstrumentClass: related }
  throw noMatch(id)
}

/** Of a disturbed reply, which may be pages of gibberish, only the printable beginning is told. */
function noMatch(id: string | undefined) {
  return new Error(`No matching instrument types found for id: ${id?.replace(/[^ -~].*/s, '…')}`)
}
