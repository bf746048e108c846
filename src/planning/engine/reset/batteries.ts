/*
 * Decides which battery packs a plan offers inside and outside the housing and which one is
 * preselected. `initBatteries` asks `listPacks` for the choices by instrument type, head frequency
 * and depth class, then `offer` writes them into the two battery fields. The lists of a single
 * kind run from small to large, and this order must stay, since `slice` takes the smaller packs
 * from their front.
 */
import { toOptions } from '@/instruments/planning-types/helpers'
import { isDeepWaterModel, isPellixModel } from '@/instruments/planning-types/predicates'
import { BatteryPack as Pack } from '../../document/batteries'
import type { InstrumentGroup } from '../../document/deployment'
import type { DeploymentField } from '../../document/field'
import type { EngineContext } from '../engine-context'

/** The packs that fit into a housing, and the one that is chosen at first. */
interface PackChoice {
  usual: Pack
  packs: readonly (Pack | { value: Pack; disable: true })[]
}

const alkaline = [Pack.Alkaline50, Pack.Alkaline100, Pack.Alkaline150, Pack.Alkaline200]
const lithiumIon = [Pack.LithiumIon76, Pack.LithiumIon152, Pack.LithiumIon228, Pack.LithiumIon304]
const deepLithiumIon = [...lithiumIon, Pack.LithiumIon380, Pack.LithiumIon456]
/**
 * The 165 pack is marked `disable` but still takes a place in a slice: of the first three entries,
 * only 330 and 495 are left without the mark.
 */
const lithium = [{ value: Pack.Lithium165, disable: true } as const, Pack.Lithium330, Pack.Lithium495, Pack.Lithium660]
const largeAlkaline = [Pack.Alkaline540, Pack.Alkaline1080, Pack.Alkaline1620, Pack.Alkaline2160]
const largeLithium = [Pack.Lithium1800, Pack.Lithium3600, Pack.Lithium5400, Pack.Lithium7200]

const noPack: PackChoice = { usual: Pack.None, packs: [Pack.None] }
const largePacks = [Pack.None, ...largeAlkaline, ...largeLithium]
const twoLargePacks = [Pack.None, ...largeAlkaline.slice(0, 2), ...largeLithium.slice(0, 2)]

/** By the head's frequency in kHz. */
const insideVeyra: Partial<Record<number, PackChoice>> = {
  55: { usual: Pack.Alkaline540, packs: twoLargePacks },
  100: { usual: Pack.Alkaline1080, packs: twoLargePacks },
  250: { usual: Pack.Alkaline540, packs: [Pack.None, Pack.Alkaline540, Pack.Lithium1800] },
  500: { usual: Pack.Alkaline180, packs: [Pack.None, Pack.Alkaline180, Pack.Alkaline540, Pack.Lithium1800] },
  1000: { usual: Pack.Alkaline90, packs: [Pack.None, Pack.Alkaline90] },
}

export function initBatteries({ document }: EngineContext): void {
  const { instrument, internalBattery, externalBattery } = document.context
  const { internal, external } = listPacks(instrument)
  // Compares by identity, so an instrument without room inside has to get the shared `noPack`
  // object; an equal copy would make the field required.
  internalBattery.required = !isPellixModel(instrument) && internal !== noPack
  // A Veyra head whose frequency is not in `insideVeyra` has no entry, and the internal field then
  // keeps the value and options it had.
  if (internal) offer(internalBattery, internal)
  offer(externalBattery, external)
}

function offer(field: DeploymentField<string>, { usual, packs }: PackChoice) {
  field.value = usual
  field.options = toOptions(packs)
}

function listPacks(instrument: InstrumentGroup): { internal?: PackChoice; external: PackChoice } {
  const [type, frequency] = [instrument.type.value, instrument.frequency.value]
  const is2D = type === 'horizontalProfiler2D'
  const isDeepWater = isDeepWaterModel(instrument)

  if (type === 'ondrel2' || (is2D && frequency === 1000)) {
    // Inside go the three smallest of each kind; outside takes the full lists, where deep water
    // models add lithium-ion 380 and 456.
    const inside = [Pack.None, ...alkaline.slice(0, 3), ...lithiumIon.slice(0, 3), ...lithium.slice(0, 3)]
    const outside = [Pack.None, ...alkaline, ...(isDeepWater ? deepLithiumIon : lithiumIon), ...lithium]
    return {
      internal: { usual: Pack.Alkaline50, packs: is2D ? [Pack.Alkaline50, Pack.LithiumIon76] : inside },
      external: { usual: Pack.None, packs: outside },
    }
  }
  if (type === 'pellix2') {
    const larger = isDeepWater
      ? deepLithiumIon
      : [...largeAlkaline.slice(0, 2), ...lithiumIon, ...largeLithium.slice(0, 2)]
    return { internal: noPack, external: { usual: Pack.LithiumIon76, packs: [Pack.None, ...alkaline, ...larger] } }
  }
  if (type === 'welm2' || (is2D && frequency === 400)) {
    return { internal: noPack, external: { usual: Pack.Alkaline540, packs: largePacks } }
  }
  if (type === 'veyra') return { internal: insideVeyra[frequency], external: { usual: Pack.None, packs: largePacks } }
  // Any other type may choose from the whole of `BatteryPack`, starting with Alkaline 50 inside
  // and nothing outside.
  const packs = Object.values(Pack)
  return { internal: { usual: Pack.Alkaline50, packs }, external: { usual: Pack.None, packs } }
}
