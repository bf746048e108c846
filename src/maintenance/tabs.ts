import type { FamilyId } from '@/commands/types'
import type { TabStatus } from '@/components'
import type { Instrument } from '@/instruments/objects/class-lookup'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'

interface TabFacts {
  isUpdatingFw: boolean
  /** Some work has the instrument for itself. */
  isBusy: boolean
  showAdvanced: boolean
  showDeveloper: boolean
  isSerialLink: boolean
}

export function findTabsStatus(facts: TabFacts): Record<string, TabStatus> {
  const isTabDisabled = facts.isUpdatingFw || facts.isBusy
  return {
    firmware: { isTabDisabled: isTabDisabled && !facts.isUpdatingFw },
    clock: { isTabDisabled },
    reset: { isTabDisabled },
    serial: { isTabDisabled, isTabHidden: !(facts.showAdvanced && facts.isSerialLink) },
    virtual: { isTabDisabled, isTabHidden: !facts.showDeveloper },
  }
}

const serviceableTypes: readonly FamilyId[] = ['ondrel2', 'veyra', 'pellix2', 'welm2', 'horizontalProfiler2D']

/** Whether it can be reset, and switched to the other serial interface. */
export function isServiceable(instrument: Instrument | undefined): instrument is OrvexInstrument {
  return instrument !== undefined && !instrument.isVirtual && serviceableTypes.includes(instrument.type)
}
