/*
 * Sets up the three first-generation families, which differ in commands, model code and name
 * pattern but share one record stream. The function describe turns those differences into a family
 * description, and liveTessel makes a base class from it that translates the model code into the
 * model's name. Both functions stand below their first use, which works because function
 * declarations are hoisted; the model maps are constants and must stay above the calls that read
 * them.
 */
import { ondrelFamily, pellixFamily, welmFamily } from '@/commands/families'
import type { FamilyDefinition } from '@/commands/types'
import { genericMeta, instrumentMetas, type InstrumentMeta } from '@/engine/files/instrument-meta'
import type { Device } from '@/engine/link/device'
import { tesselPellixDataTypes, tesselPellixRecordParser } from '@/records/lookup'
import { assertKnownId, type InstrumentFamily } from '../instrument-family'
import { TesselInstrument } from '../tessel-instrument'
import { VirtualTesselInstrument, type SavedInstrument } from '../virtual-instruments'

/** The first three characters of the head's serial number, and the model that they stand for. */
export const tesselPellixModelMap: Readonly<Record<string, string>> = { PEL: 'Pellix' }
const tesselWelmModelMap: Readonly<Record<string, string>> = { WEL: 'Welm' }
const tesselOndrelModelMap: Readonly<Record<string, string>> = { OND: 'Ondrel' }

/**
 * The second key is the model's name, not the code "PEL", because the constructor looks the meta
 * up after the code has been translated.
 */
const pellixMetas = { Generic: instrumentMetas.Pellix, Pellix: instrumentMetas.Pellix }

const pellix = describe(pellixFamily, tesselPellixModelMap, /^pel/i, pellixMetas)
/**
 * Without a fourth argument the metaList holds nothing but "Generic".
 */
const welm = describe(welmFamily, tesselWelmModelMap, /^wel/i)
const ondrel = describe(ondrelFamily, tesselOndrelModelMap, /^ond/i)

export class PellixInstrument extends liveTessel(pellix, tesselPellixModelMap) {}
export class TesselWelmInstrument extends liveTessel(welm, tesselWelmModelMap) {}
export class TesselOndrelInstrument extends liveTessel(ondrel, tesselOndrelModelMap) {}

/** No lookup leads here. Its list of ids is spelt unlike that of the other classes. */
export class VirtualPellixInstrument extends VirtualTesselInstrument {
  static readonly knowIds = pellix.knownIds
  /**
   * Narrower than the live pattern: "PEL" fits /^pel/i but not this one.
   */
  static readonly idRegexp = [/^pellix/i]
  static override readonly metaList = pellix.metaList

  constructor(saved: SavedInstrument) {
    // Throws before the base constructor has done anything with the saved data.
    assertKnownId(saved.id, pellix)
    super(saved, pellix)
  }
}

function describe(
  commands: FamilyDefinition,
  modelMap: Readonly<Record<string, string>>,
  pattern: RegExp,
  metaList: Record<string, InstrumentMeta> = { Generic: genericMeta },
): InstrumentFamily {
  return {
    commands,
    fwFileType: 'ldr',
    knownIds: Object.keys(modelMap),
    idRegexp: [pattern],
    metaList,
    stream: {
      // All three families send the same structures.
      dataTypes: tesselPellixDataTypes,
      recordParser: tesselPellixRecordParser,
      stores: { HardwareConfigurationDefault: 1024, HeadConfigurationDefault: 1024, VelocityData: 1024 },
      refreshPeriodMs: 500,
    },
  }
}

/** The instruments are made by model code, and go by the model's name from then on. */
function liveTessel(family: InstrumentFamily, modelMap: Readonly<Record<string, string>>) {
  // Taken out under the same names so that the static fields below can be set from them.
  const { fwFileType, knownIds, idRegexp, metaList } = family
  return class extends TesselInstrument {
    static readonly fwFileType = fwFileType
    static readonly knownIds = knownIds
    static readonly idRegexp = idRegexp
    static override readonly metaList = metaList

    /**
     * The head id is accepted, so that identifyInstrument can call all live classes alike, but it
     * is not used.
     */
    constructor(device: Device, code: string, _headId?: string) {
      // Stricter than assertKnownId: "Generic" is refused here as well, since modelMap has no name
      // for it.
      if (!knownIds.includes(code)) throw new Error(`This id: ${code} is not known`)
      // For example, "PEL" goes in and "Pellix" is handed on.
      super(device, modelMap[code], family)
      // Finds an entry for "Pellix"; "Welm" and "Ondrel" have none and fall back to genericMeta.
      this.meta = metaList[this.id] ?? genericMeta
    }
  }
}
