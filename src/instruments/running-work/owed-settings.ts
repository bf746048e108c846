import { defineStore } from 'pinia'
import type {} from 'pinia-plugin-persistedstate'
import { ref } from 'vue'
import { isPlainRecord } from '@/base/objects'
import type { CommandRequest } from '@/engine/protocol/types'
import type { Instrument, LiveInstrument } from '../objects/class-lookup'
import { useInstrumentStore } from '../stores/instrument-store'

export type Debtor = 'functionTest' | 'diagnostics'

/** What became of a debt when its instrument came back; each is the key of what the user is told. */
export type Undoing = 'undone' | 'leftAlone' | 'notUndone'

/** Stays the same from one connection to the next. */
export const keyOf = ({ type, serialNumber }: Instrument) => `${type} ${serialNumber}`

/**
 * What a function test or diagnostics must give an instrument back. It outlasts the link and the application, for the
 * instrument keeps their settings. A configuration that is saved meanwhile wins over it.
 */
export const useOwedSettings = defineStore(
  'owedSettings',
  () => {
    const debts = ref<Partial<Record<string, { debtor: Debtor; settings: object }>>>({})
    /** An instrument is another object with each connection. */
    const seen = new WeakSet<Instrument>()

    const forget = (instrument: Instrument) => void delete debts.value[keyOf(instrument)]

    function forgetOnSave({ apiName, arguments: groups }: CommandRequest): void {
      const { instrument } = useInstrumentStore()
      if (instrument && apiName === 'saveSettings' && isPlainRecord(groups) && groups.allConfiguration)
        forget(instrument)
    }

    function follow(instrument: LiveInstrument): void {
      seen.add(instrument)
      instrument.device.removeEventListener('EXECUTED', forgetOnSave)
      instrument.device.addEventListener('EXECUTED', forgetOnSave)
    }

    return {
      debts,
      forget,
      /** Before the first change: a command whose reply is lost may have been carried out. */
      note(instrument: LiveInstrument, debtor: Debtor, settings: object): void {
        debts.value[keyOf(instrument)] = { debtor, settings }
        follow(instrument)
      },
      find<Settings extends object>(instrument: Instrument, debtor: Debtor): Settings | undefined {
        const debt = debts.value[keyOf(instrument)]
        return debt?.debtor === debtor ? (debt.settings as Settings) : undefined
      },
      /** Who owes this instrument something from an earlier connection; said once. */
      takeUp(instrument: LiveInstrument): Debtor | undefined {
        if (seen.has(instrument)) return undefined
        follow(instrument)
        return debts.value[keyOf(instrument)]?.debtor
      },
    }
  },
  { persist: { key: 'quorvaneOwedSettings' } },
)
