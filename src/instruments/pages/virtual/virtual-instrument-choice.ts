import { ref, shallowRef } from 'vue'
import { LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import type { VirtualInstrument } from '@/instruments/objects/class-lookup'
import {
  fetchVirtualInstrument,
  fetchVirtualInstrumentIndex,
  listVirtualInstruments,
  type VirtualInstrumentIndex,
  type VirtualInstrumentNode,
} from './virtual-instrument-index'

/** The leaf that each instrument was made from; the page is built anew at each visit. */
const chosenKeys = new WeakMap<object, string>()

/** The tree of predefined instruments and the way from a click to an instrument; `take` tells whether it became the current one. */
export function useVirtualInstrumentChoice(take: (instrument: VirtualInstrument) => Promise<boolean>) {
  const nodes = shallowRef<VirtualInstrumentNode[]>([])
  const expanded = ref<string[]>([])
  const selected = ref<string>()
  let index: VirtualInstrumentIndex = {}
  // Files come in any order: what was asked for last counts.
  let lastLoad = 0

  return {
    nodes,
    expanded,
    selected,

    async load(forDevelopers: boolean): Promise<void> {
      const load = ++lastLoad
      try {
        const fetched = await fetchVirtualInstrumentIndex(forDevelopers)
        if (!fetched || load !== lastLoad) return
        index = fetched
        nodes.value = listVirtualInstruments(index)
      } catch (failure) {
        reportFailure(failure, LogMap.INSTRUMENT_VIRTUAL_ERROR, 'Could not load virtual database')
      }
    },

    /** Does nothing for one that was loaded from a file. */
    markCurrent(instrument: object): void {
      const key = chosenKeys.get(instrument)
      const root = nodes.value.find(({ children }) => children?.some(leaf => leaf.key === key))
      if (!root) return
      expanded.value = [root.key]
      selected.value = key
    },

    async choose(key: string): Promise<void> {
      if (nodes.value.some(root => root.key === key)) {
        expanded.value = [key]
        return
      }
      selected.value = key
      try {
        const instrument = await fetchVirtualInstrument(index[key])
        chosenKeys.set(instrument, key)
        if (selected.value === key && !(await take(instrument))) selected.value = undefined
      } catch (failure) {
        // The instrument is still the earlier one, and another click tries again.
        if (selected.value === key) selected.value = undefined
        reportFailure(failure, LogMap.INSTRUMENT_VIRTUAL_ERROR, 'Could not load selected virtual instrument')
      }
    },
  }
}
