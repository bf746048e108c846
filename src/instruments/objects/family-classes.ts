/*
 * Makes base classes out of a family description, so that a family needs no constructor of its
 * own. The description's lists become static fields, which can be read without an instance, while
 * each constructor checks the id, passes the family to the base class and then fills in what
 * belongs to the single instrument.
 */
import type { Device } from '@/engine/link/device'
import { assertKnownId, type InstrumentFamily } from './instrument-family'
import { OrvexInstrument } from './orvex-instrument'
import { VirtualOrvexInstrument, type SavedInstrument } from './virtual-instruments'

/** The base of a family's live class: `class Welm2Instrument extends liveOrvex(welm2) {}`. */
export function liveOrvex(family: InstrumentFamily) {
  const { fwFileType, knownIds, idRegexp, metaList } = family
  return class extends OrvexInstrument {
    static readonly fwFileType = fwFileType
    static readonly knownIds = knownIds
    static readonly idRegexp = idRegexp
    static override readonly metaList = metaList

    constructor(device: Device, id: string, headId?: string) {
      // Runs before super, so an unknown id leaves no half-built instrument on the device.
      assertKnownId(id, family)
      super(device, id, family)
      this.headId = headId
      // There is no fallback here: metaList must have an entry for each known id and for
      // "Generic".
      this.meta = metaList[id]
    }
  }
}

/** The base of the class for saved instruments of a family. */
export function virtualOrvex(family: InstrumentFamily, { keepsHeadId = true } = {}) {
  const { commands, knownIds, idRegexp, metaList } = family
  return class extends VirtualOrvexInstrument {
    static readonly familyId = commands.family
    static readonly knownIds = knownIds
    static readonly idRegexp = idRegexp
    static override readonly metaList = metaList

    constructor(saved: SavedInstrument) {
      assertKnownId(saved.id, family)
      super(saved, family)
      // Has to follow super, as this does not exist earlier. With keepsHeadId false the saved head
      // id is left out.
      if (keepsHeadId) this.headId = saved.headId
    }
  }
}
