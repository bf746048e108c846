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

/** A Pellix2's calibration has two debts, offsets and plan: they are saved apart, and either may be set up anew alone. */
export type Debtor = 'functionTest' | 'diagnostics' | 'calibration' | 'calibrationPlan'

type Values = Record<string, unknown>

/** Settings of one command, by their names in the instrument's configuration. */
export interface BorrowedSettings {
  group: string
  /** What the work puts in their place. Without it the whole group is lent, for defaults take its place unseen. */
  standIn?: Values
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
  /** The instrument came back, but has not told the settings by which the debt is judged. */
  isUnjudged?: boolean
}

type Debts = Partial<Record<Debtor, Debt>>

/** A command of the giving back that the instrument has not taken. */
interface NotTaken extends Failed {
  /** What was to be given back; ends in a colon and a space, or is empty. */
  lead: string
}

interface OpenDebt {
  debtor: Debtor
  /** It waits for the next review: nobody knows what the instrument has. */
  isUnjudged?: boolean
  isSetUpAnew?: boolean
  /** All that is not given back is at factory defaults. */
  leavesDefaults?: boolean
}

const configurationDebtors: readonly Debtor[] = ['functionTest', 'diagnostics', 'calibrationPlan']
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
    for (const { group, standIn, before, failureText } of settings) {
      if (Object.keys(before).length === 0) continue
      isLastTaken = await take(failureText, () =>
        standIn ? instrument.configure({ [group]: before }, false) : restoreGroup(instrument, group, before),
      )
    }
    // Another order may make one of them impossible, which must not keep the debt open for ever.
    for (const line of sentSince) await take('', () => run(line, true))
    // Saved without its file name, which comes last, the instrument would record nothing when it is deployed.
    if (isSaved && isLastTaken) await take('Could not save settings: ', () => instrument.saveSettings())
    return notTaken
  }

  return {
    /** Whether something is to be given back, which is not known of a debt that waits to be judged. */
    isOwed(instrument: Instrument, debtor: Debtor): boolean {
      const debt = findAll(instrument)[debtor]
      return debt !== undefined && !debt.isUnjudged
    },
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
      const owed = Object.values(findAll(instrument)).filter(debt => !debt.isUnjudged || hasMark(instrument, debt))
      for (const { group, before } of owed.flatMap(({ settings }) => settings)) {
        if (present[group]) Object.assign(present[group], before)
      }
      const settings = borrowed
        .map(loan => ({ ...loan, before: pick(present[loan.group], name => !loan.standIn || name in loan.standIn) }))
        .filter(({ before }) => Object.keys(before).length > 0)
      takeInHand(instrument)
      const sentSince = findAll(instrument)[debtor]?.sentSince ?? []
      await keep(instrument, { [debtor]: { ...terms, settings, sentSince } })
    },

    /** The work has begun: from now on an instrument without these settings, by group, has been set up anew. */
    async mark(instrument: Instrument, debtor: Debtor, mark: Record<string, Values>): Promise<void> {
      const debt = findAll(instrument)[debtor]
      if (!debt) return
      const hasStandIns = debt.settings.every(
        ({ group, standIn }) => standIn !== undefined && has(instrument, group, standIn),
      )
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

    /** For what another version has stored, say. Tells whether there was any. */
    async strikeOutUnreadable(instrument: Instrument): Promise<boolean> {
      await isRead
      const all = Object.entries(findAll(instrument)) as [Debtor, unknown][]
      const unreadable = all.filter(([, debt]) => !isReadable(debt)).map(([debtor]) => debtor)
      await strikeOut(instrument, unreadable)
      return unreadable.length > 0
    },

    /** Lists what is still owed, that of the last work first: it has changed what the others had set. */
    async review(instrument: OrvexInstrument): Promise<OpenDebt[]> {
      await isRead
      const isNew = !inHand.has(instrument)
      takeInHand(instrument)
      const open: OpenDebt[] = []
      for (const debtor of (Object.keys(findAll(instrument)) as Debtor[]).reverse()) {
        const debt = findAll(instrument)[debtor]!
        const isBack = isNew || debt.isUnjudged
        debt.isUnjudged = isBack && !(await hasTold(instrument, debt))
        if (debt.isUnjudged) {
          open.push({ debtor, isUnjudged: true })
          continue
        }
        if (isBack && hasAllBack(instrument, debt)) {
          await strikeOut(instrument, [debtor])
          continue
        }
        if (isBack) debt.settings = leaveOutOthers(instrument, debt)
        // Or nothing is left to be given back.
        const isSetUpAnew = isBack && (!hasMark(instrument, debt) || hasAllBack(instrument, debt))
        open.push({ debtor, isSetUpAnew, leavesDefaults: Boolean(debt.endScript || debt.isSaved) })
      }
      return open
    },

    /** For an instrument that takes commands. All stays owed until every command was taken; gives those that were not. */
    async giveBack(instrument: OrvexInstrument, debtor: Debtor): Promise<NotTaken[]> {
      const debt = findAll(instrument)[debtor]
      if (!debt || debt.isUnjudged) return []
      // Cut off behind the script, it would look like an instrument that was set up anew.
      if (debt.endScript) await keep(instrument, { [debtor]: { ...debt, mark: undefined } })
      isGivingBack = true
      const notTaken = await send(instrument, debt).finally(() => (isGivingBack = false))
      if (notTaken.length === 0) await strikeOut(instrument, [debtor])
      if (debt.endScript || debt.isSaved) await rereadSettings(instrument)
      return notTaken
    },
  }
})

function isReadable(debt: unknown): debt is Debt {
  if (!isPlainRecord(debt) || !Array.isArray(debt.settings) || !Array.isArray(debt.sentSince)) return false
  const isLoan = (loan: unknown) =>
    isPlainRecord(loan) &&
    typeof loan.group === 'string' &&
    isPlainRecord(loan.standIn ?? {}) &&
    isPlainRecord(loan.before)
  return debt.settings.every(isLoan) && Object.values(debt.mark ?? {}).every(isPlainRecord)
}

/** Whether all is known that the debt is judged by. One damaged reply during the connect leaves out a whole group. */
async function hasTold(instrument: OrvexInstrument, { settings, mark = {} }: Debt): Promise<boolean> {
  const needed = [...settings.map(({ group, before }) => [group, before] as const), ...Object.entries(mark)]
  for (const [group, values] of needed) {
    const isMissing = () => Object.keys(values).some(name => !(name in readGroup(instrument, group)))
    if (isMissing()) await rereadGroup(instrument, group).catch(() => undefined)
    if (isMissing()) return false
  }
  return true
}

/** Switched off and on, an instrument has what it had saved. A script saves its own settings, and the rest tells nothing. */
const hasAllBack = (instrument: Instrument, { settings, endScript }: Debt) =>
  !endScript && settings.every(({ group, before }) => has(instrument, group, before))

/** Or, in its place, what was already given back. */
const hasMark = (instrument: Instrument, { mark = {}, settings }: Debt) =>
  Object.entries(mark).every(([group, values]) => {
    const back = settings.filter(loan => loan.group === group).map(({ before }) => before)
    return Object.keys(values).every(name => hasOneOf(instrument, group, name, [values, ...back]))
  })

/** Without the values that somebody has set in place of the stand-ins, or of what was already given back. */
function leaveOutOthers(instrument: Instrument, { settings, hasStandIns, endScript }: Debt): Debt['settings'] {
  if (!hasStandIns || endScript) return settings
  return settings.map(loan => ({
    ...loan,
    before: pick(loan.before, name => hasOneOf(instrument, loan.group, name, [loan.standIn ?? {}, loan.before])),
  }))
}

/** Only what differs: some of a group may be there to be read only. */
async function restoreGroup(instrument: OrvexInstrument, group: string, before: Values): Promise<void> {
  const present = await rereadGroup(instrument, group)
  const changed = pick(before, name => present[name] !== before[name])
  if (Object.keys(changed).length > 0) await instrument.configure({ [group]: changed }, false)
}

const hasOneOf = (instrument: Instrument, group: string, name: string, sources: readonly Values[]) =>
  sources.some(values => name in values && readGroup(instrument, group)[name] === values[name])

const has = (instrument: Instrument, group: string, values: Values) =>
  Object.entries(values).every(([name, value]) => readGroup(instrument, group)[name] === value)

/** As far as this application knows it. */
function readGroup({ config }: Instrument, group: string): Values {
  const present = config.value[group]
  return isPlainRecord(present) ? present : {}
}

const pick = (values: Values, isWanted: (name: string) => boolean): Values =>
  Object.fromEntries(Object.entries(values).filter(([name]) => isWanted(name)))
