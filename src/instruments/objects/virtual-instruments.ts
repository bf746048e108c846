import type { FamilyId } from '@/commands/types'
import { VirtualInstrumentBase } from '@/engine/files/instrument-base'
import type { InstrumentFile, PlatformFamily } from '@/engine/files/instrument-file'
import { createProtocol, type Protocol } from '@/engine/protocol/protocol'
import type { FirmwareVersions } from './connected-instrument'
import type { InstrumentFamily } from './instrument-family'

/** The content of an instrument file. */
export type SavedInstrument = InstrumentFile

type TwinFamily = Pick<InstrumentFamily, 'commands' | 'metaList'>

/** A saved instrument of a family: it has no link, but its commands can be built. */
export abstract class SavedFamilyInstrument extends VirtualInstrumentBase {
  abstract override readonly family: PlatformFamily
  readonly type: FamilyId
  readonly protocol: Protocol

  constructor(saved: SavedInstrument, { commands, metaList }: TwinFamily) {
    super(saved.id)
    this.type = commands.family
    this.protocol = createProtocol(commands)
    if (Object.hasOwn(metaList, saved.id)) this.meta = metaList[saved.id]
    this.serialNumber = saved.serialNumber
    this.limits.value = saved.limits ?? {}
    this.config.value = saved.config ?? {}
    this.hardware = saved.hardware ?? {}
  }

  abstract get fwVersion(): FirmwareVersions | undefined
}

export abstract class VirtualOrvexInstrument extends SavedFamilyInstrument {
  readonly family = 'ORVEX'

  get fwVersion(): FirmwareVersions {
    const hardware = this.hardware as Record<string, number | undefined>
    return {
      dsp: hardware.fwDspVersion ?? -1,
      dspMinor: hardware.fwDspMinorVersion ?? -1,
      fpga: hardware.fwFpgaVersion ?? -1,
      bootLoader: hardware.fWBootloaderVersion ?? -1,
    }
  }
}

export abstract class VirtualTesselInstrument extends SavedFamilyInstrument {
  readonly family = 'TESSEL'

  get fwVersion(): FirmwareVersions {
    return readTesselVersion(this.hardware)
  }
}

/** The hardware description of a first-generation instrument holds two structures of its own. */
export function readTesselVersion(description: Record<string, unknown>): FirmwareVersions {
  const { fwVersion, fWid } = (description.hardware ?? {}) as { fwVersion?: string; fWid?: string }
  return { fw: fwVersion, id: fWid }
}
