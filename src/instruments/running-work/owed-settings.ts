import { defineStore } from 'pinia'
import { ref, toRaw } from 'vue'
import { isPlainRecord } from '@/base/objects'
import type { CommandRequest } from '@/engine/protocol/types'
import { isRefusal } from '@/engine/replies/reply-lines'
import type { Instrument } from '../objects/class-lookup'
import { attempt, type Failed } from '../objects/explain-failure'
import type { OrvexInstrument } from '../objects/orvex-instrument'
import { rereadGroup } from '../objects/read-outs'
import { unitOf } from '../objects/unit'
import { useInstrumentStore } from '../stores/instrument-store'
import { createDebtBook } from './debt-book'
import { rereadSettings } from './reread-settings'

export type Debtor = 'functionTest' | 'diagnostics' | 'calibration'

type Values = Record<string, unknown>

/** Settings of one command, by their names in the instrument's configuration. */
export interface BorrowedSettings {
  group: string
  /** What the work puts in their place. */
  standIn: Values
  /** Said before the reason when they can't be given back. */
  failureText: string
}

interface Terms {
  /** Sent first at the end of the work: it ends what a script has switched on, puts all else to defaults and saves that. */
  endScript?: string
  /** The work has put all else to defaults itself, and the configuration is saved at the end. */
  isSaved?: boolean
}

interface Debt extends Terms {
  /** In the order of the giving back, with what the instrument had. */
  settings: (BorrowedSettings & { before: Values })[]
  /** By group, what the instrument has until somebody sets it up anew. Nothing is known before the work has begun. */
  mark?: Record<string, Values>
  /** The instrument had every stand-in: another value is the user's. */
  hasStandIns?: boolean
  /** Lines that the user has sent since, and that are sent again in the end: what he has set wins. */
  sentSince: string[]
}

type Debts = Partial<Record<Debtor, Debt>>

/** A command of the giving back that the instrument has not taken. */
interface NotTaken extends Failed {
  /** What was to be given back; ends in a colon and a space, or is empty. */
  lead: string
}

interface OpenDebt {
  debtor: Debtor
  isSetUpAnew: boolean
  /** All that is not given back is at factory defaults. */
  leavesDefaults: boolean
}

const configurationDebtors: readonly Debtor[] = ['functionTest', 'diagnostics']
/** Of what the giving back changes. Sent again, others would put the clock back, say, or an old calibration. */
const settingLine = /^(\$\w+,)?(SET(?!CLOCK|INST|USER|ETH)|LOADDEFAULT)/i
const startLine = /^(\$\w+,)?(DEPLOY|START)\b/i

/**
 * The settings that an instrument is owed by work which changes them for a while. A debt is on the disk before the first
 * change, and struck out when every command of the giving back was taken, so that it outlasts a lost answer, the link and
 * this run:
 *
 *     await owed.borrow(instrument, 'calibration', [{ group: 'user', standIn: { hardIronX: 0 }, failureText }])
 *     await instrument.configure({ user: { hardIronX: 0 } }, false)
 *     ...
 *     const notTaken = await owed.giveBack(instrument, 'calibration')
 */
export const useOwedSettings = defineStore('owedSettings', () => {
  const book = createDebtBook<Debts>('owedSettings')
  const debts = ref<Partial<Record<string, Debts>>>({})
  const isRead = book.read().then(read => void (debts.value = { ...read, ...debts.value }))
  /** Only this application has changed them since. An instrument is another object with each connection. */
  const inHand = new WeakSet<Instrument>()
  let isGivingBack = false

  const findAll = (instrument: Instrument) => debts.value[unitOf(instrument)] ?? {}

  async function keep(instrument: Instrument, changed: Debts): Promise<void> {
    const unit = unitOf(instrument)
    // Without the members that are undefined.
    const all: Debts = JSON.parse(JSON.stringify({ ...toRaw(findAll(instrument)), ...changed }))
    const isAny = Object.keys(all).length > 0
    if (isAny) debts.value[unit] = all
    else delete debts.value[unit]
    await book.write(unit, isAny ? all : undefined)
  }

  /** The present settings are the wanted ones. */
  async function strikeOut(instrument: Instrument, debtors = configurationDebtors): Promise<void> {
    const struck = debtors.filter(debtor => findAll(instrument)[debtor])
    if (struck.length > 0) await keep(instrument, Object.fromEntries(struck.map(debtor => [debtor, undefined])))
  }

  function followSave({ apiName, arguments: groups }: CommandRequest): void {
    const { instrument } = useInstrumentStore()
    const isWhole = apiName === 'saveSettings' && isPlainRecord(groups) && groups.allConfiguration
    if (instrument && isWhole && !isGivingBack) void strikeOut(instrument)
  }

  function takeInHand(instrument: OrvexInstrument): void {
    inHand.add(instrument)
    instrument.device.removeEventListener('EXECUTED', followSave)
    instrument.device.addEventListener('EXECUTED', followSave)
  }

  async function send(instrument: OrvexInstrument, debt: Debt): Promise<NotTaken[]> {
    const notTaken: NotTaken[] = []
    async function take(lead: string, command: () => Promise<unknown>): Promise<boolean> {
      const failed = await attempt(instrument, command)
      if (failed) notTaken.push({ lead, ...failed })
      return !failed
    }

    async function run(script: string, mayBeRefused = false) {
      const failure = await instrument.runScript(script)
      if (failure && !(mayBeRefused && isRefusal(failure))) throw failure
    }

    const { settings, endScript, isSaved, sentSince } = debt
    if (endScript) await take('', () => run(endScript))
    let isLastTaken = true
    for (const { group, before, failureText } of settings) {
      if (Object.keys(before).length === 0) continue
      isLastTaken = await take(failureText, () => instrument.configure({ [group]: before }, false))
    }
    // Another order may make one of them impossible, which must not keep the debt open for ever.
    for (const line of sentSince) await take('', () => run(line, true))
    // Saved without its file name, which comes last, the instrument would record nothing when it is deployed.
    if (isSaved && isLastTaken) await take('Could not save settings: ', () => instrument.saveSettings())
    return notTaken
  }

  return {
    isOwed: (instrument: Instrument, debtor: Debtor) => findAll(instrument)[debtor] !== undefined,
    strikeOut,

    /** Before the first change, for a command whose reply is lost may have been carried out. Fails if nothing can be read. */
    async borrow(
      instrument: OrvexInstrument,
      debtor: Debtor,
      borrowed: readonly BorrowedSettings[],
      terms: Terms = {},
    ): Promise<void> {
      const present: Record<string, Values> = {}
      for (const { group } of borrowed) present[group] ??= { ...(await rereadGroup(instrument, group)) }
      // What is owed already was never given back, and its stand-in would now pass for it.
      for (const { group, before } of Object.values(findAll(instrument)).flatMap(({ settings }) => settings)) {
        if (present[group]) Object.assign(present[group], before)
      }
      const settings = borrowed
        .map(loan => ({ ...loan, before: pick(present[loan.group], name => name in loan.standIn) }))
        .filter(({ before }) => Object.keys(before).length > 0)
      takeInHand(instrument)
      const sentSince = findAll(instrument)[debtor]?.sentSince ?? []
      await keep(instrument, { [debtor]: { ...terms, settings, sentSince } })
    },

    /** The work has begun: from now on an instrument without these settings, by group, has been set up anew. */
    async mark(instrument: Instrument, debtor: Debtor, mark: Record<string, Values>): Promise<void> {
      const debt = findAll(instrument)[debtor]
      if (!debt) return
      const hasStandIns = debt.settings.every(({ group, standIn }) => has(instrument, group, standIn))
      await keep(instrument, { [debtor]: { ...debt, mark, hasStandIns } })
    },

    /** For each line that the user has sent. With a start he takes the settings as they are. */
    async followLine(instrument: Instrument, line: string): Promise<void> {
      if (startLine.test(line)) return strikeOut(instrument)
      if (!settingLine.test(line)) return
      for (const debtor of configurationDebtors) {
        const debt = findAll(instrument)[debtor]
        // The mark may be gone by this line.
        if (debt)
          await keep(instrument, { [debtor]: { ...debt, mark: undefined, sentSince: [...debt.sentSince, line] } })
      }
    },

    /** Whether this connection already looks after what the instrument is owed. */
    isInHand: (instrument: Instrument) => inHand.has(instrument),

    /** Lists what is still owed, that of the last work first: it has changed what the others had set. */
    async review(instrument: OrvexInstrument): Promise<OpenDebt[]> {
      await isRead
      const isBack = !inHand.has(instrument)
      takeInHand(instrument)
      const open: OpenDebt[] = []
      for (const debtor of (Object.keys(findAll(instrument)) as Debtor[]).reverse()) {
        const debt = findAll(instrument)[debtor]!
        if (isBack && hasAllBack(instrument, debt)) {
          await strikeOut(instrument, [debtor])
          continue
        }
        if (isBack) debt.settings = leaveOutOthers(instrument, debt)
        const isSetUpAnew = isBack && !hasMark(instrument, debt)
        open.push({ debtor, isSetUpAnew, leavesDefaults: Boolean(debt.endScript || debt.isSaved) })
      }
      return open
    },

    /** For an instrument that takes commands. All stays owed until every command was taken; gives those that were not. */
    async giveBack(instrument: OrvexInstrument, debtor: Debtor): Promise<NotTaken[]> {
      const debt = findAll(instrument)[debtor]
      if (!debt) return []
      // Cut off halfway, it would look like an instrument that was set up anew.
      await keep(instrument, { [debtor]: { ...debt, mark: undefined, hasStandIns: undefined } })
      isGivingBack = true
      const notTaken = await send(instrument, debt).finally(() => (isGivingBack = false))
      if (notTaken.length === 0) await strikeOut(instrument, [debtor])
      if (debt.endScript || debt.isSaved) await rereadSettings(instrument)
      return notTaken
    },
  }
})

/** Switched off and on, an instrument has what it had saved. A script saves its own settings, and the rest tells nothing. */
const hasAllBack = (instrument: Instrument, { settings, endScript }: Debt) =>
  !endScript && settings.every(({ group, before }) => has(instrument, group, before))

const hasMark = (instrument: Instrument, { mark = {} }: Debt) =>
  Object.entries(mark).every(([group, values]) => has(instrument, group, values))

/** Without the values that somebody has set in place of the stand-ins. */
function leaveOutOthers(instrument: Instrument, { settings, hasStandIns, endScript }: Debt): Debt['settings'] {
  if (!hasStandIns || endScript) return settings
  return settings.map(loan => ({
    ...loan,
    before: pick(loan.before, name => has(instrument, loan.group, { [name]: loan.standIn[name] })),
  }))
}

/** As far as this application knows. */
function has({ config }: Instrument, group: string, values: Values): boolean {
  const present = config.value[group]
  return isPlainRecord(present) && Object.entries(values).every(([name, value]) => present[name] === value)
}

const pick = (values: Values, isWanted: (name: string) => boolean): Values =>
  Object.fromEntries(Object.entries(values).filter(([name]) => isWanted(name)))
