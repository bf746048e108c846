import { defineStore } from 'pinia'
import { ref, toRaw } from 'vue'
import { isPlainRecord } from '@/base/objects'
import { findProtocolFunction } from '@/engine/protocol/protocol'
import type { CommandRequest } from '@/engine/protocol/types'
import { isRefusal } from '@/engine/replies/reply-lines'
import type { Instrument } from '../objects/class-lookup'
import { setterOf } from '../objects/configuration'
import { attempt, type Failed } from '../objects/explain-failure'
import type { OrvexInstrument } from '../objects/orvex-instrument'
import { rereadGroup } from '../objects/read-outs'
import { unitOf } from '../objects/unit'
import { useInstrumentStore } from '../stores/instrument-store'
import { createDebtBook } from './debt-book'
import { rereadSettings } from './reread-settings'
import { requireSameInstrument } from './same-instrument'
import { sayOfWork, warnOfWork } from './work-texts'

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
  /** Some of what the instrument had is not understood: only what it has saved still holds that. */
  isPartial?: boolean
  /** By group, what the instrument has until somebody sets it up anew. Nothing is known before the work has begun. */
  mark?: Record<string, Values>
  /** The instrument had every stand-in: another value is the user's. */
  hasStandIns?: boolean
  /** The giving back has begun: what the instrument had may stand in place of the mark. */
  isHalfBack?: boolean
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
  isUnjudged: boolean
  isSetUpAnew: boolean
  /** All that is not given back is at factory defaults. */
  leavesDefaults: boolean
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
  /** What is to be given back. Nobody knows that of a debt that waits to be judged. */
  function findOwed(instrument: Instrument, debtor: Debtor): Debt | undefined {
    const debt = findAll(instrument)[debtor]
    return debt?.isUnjudged ? undefined : debt
  }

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
    const struck = debtors.filter(debtor => findAll(instrument)[debtor] !== undefined)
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
    async function take(lead: string, command: () => Promise<unknown>): Promise<void> {
      // One that has fallen silent would keep the user waiting for each.
      if (notTaken.filter(({ cause }) => !isRefusal(cause)).length > 1) return
      const failed = await attempt(instrument, command)
      if (failed) notTaken.push({ lead, ...failed })
    }

    async function run(script: string, mayBeRefused = false) {
      const failure = await instrument.runScript(script)
      if (failure && !(mayBeRefused && isRefusal(failure))) throw failure
    }

    const { settings, mark, endScript, isSaved, isPartial, sentSince } = debt
    if (endScript) await take('', () => run(endScript))
    for (const { group, standIn, before, failureText } of settings) {
      if (Object.keys(before).length === 0) continue
      // Without its mark, a half restored plan would pass for one that was set up anew.
      const holdsMark = !standIn && Object.keys(mark?.[group] ?? {}).some(name => name in before)
      if (holdsMark && notTaken.length > 0) continue
      await take(failureText, () =>
        standIn ? instrument.configure({ [group]: before }, false) : restoreGroup(instrument, group, before),
      )
    }
    // Another order may make one of them impossible, which must not keep the debt open for ever.
    for (const line of sentSince) await take('', () => run(line, true))
    const isWhole = notTaken.length === 0 && !isPartial
    // Half a plan would take the place of the whole one that is saved. Without its file name it would record nothing.
    if (isSaved && isWhole) await take('Could not save settings: ', () => instrument.saveSettings())
    return notTaken
  }

  return {
    isOwed: (instrument: Instrument, debtor: Debtor) => findOwed(instrument, debtor) !== undefined,
    strikeOut,

    /** Before the first change, for a command whose reply is lost may have been carried out. Fails if nothing can be read. */
    async borrow(
      instrument: OrvexInstrument,
      debtor: Debtor,
      borrowed: readonly BorrowedSettings[],
      terms: Terms = {},
    ): Promise<void> {
      await requireSameInstrument(instrument)
      const present: Record<string, Values> = {}
      let isPartial = false
      const read = ({ group, standIn }: BorrowedSettings) =>
        rereadGroup(instrument, group).catch(failure => {
          // A whole group that is not understood, as at the connect: newer firmware may know more values.
          const isUnknown = !standIn && !(group in instrument.config.value)
          if (!isUnknown || !/valid value|garbage|data length|Missing string/.test(String(failure))) throw failure
          isPartial = true
          return {}
        })
      for (const loan of borrowed) present[loan.group] ??= { ...(await read(loan)) }
      // What is owed already was never given back, and its stand-in would now pass for it.
      const owed = Object.values(findAll(instrument)).filter(debt => !debt.isUnjudged || hasMark(instrument, debt))
      for (const { group, before } of owed.flatMap(({ settings }) => settings)) {
        if (present[group]) Object.assign(present[group], before)
      }
      const settings = borrowed
        .map(loan => ({ ...loan, before: pick(present[loan.group], name => isLent(instrument, borrowed, loan, name)) }))
        .filter(({ before }) => Object.keys(before).length > 0)
      takeInHand(instrument)
      const sentSince = findAll(instrument)[debtor]?.sentSince ?? []
      await keep(instrument, { [debtor]: { ...terms, isPartial, settings, sentSince } })
    },

    /** The work has begun: from now on an instrument without these settings, by group, has been set up anew. */
    async mark(instrument: Instrument, debtor: Debtor, mark: Record<string, Values>): Promise<void> {
      const debt = findAll(instrument)[debtor]
      if (!debt) return
      const hasStandIns = debt.settings.every(({ group, standIn = {} }) => has(instrument, group, standIn))
      await keep(instrument, { [debtor]: { ...debt, mark, hasStandIns } })
    },

    /** For each line that the user has sent. With a start he takes the settings as they are. */
    async followLine(instrument: Instrument, line: string): Promise<void> {
      if (startLine.test(line)) return strikeOut(instrument)
      if (!settingLine.test(line)) return
      for (const debtor of configurationDebtors) {
        const debt = findAll(instrument)[debtor]
        if (!debt) continue
        // The mark may be gone by this line. A debt that waits to be judged needs it all the same.
        const mark = debt.isUnjudged ? debt.mark : undefined
        await keep(instrument, { [debtor]: { ...debt, mark, sentSince: [...debt.sentSince, line] } })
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
        const isBack = isNew || debt.isUnjudged === true
        const isUnjudged = isBack && !(await hasTold(instrument, debt))
        const isJudged = isBack && !isUnjudged
        debt.isUnjudged = isUnjudged
        if (isJudged && hasAllBack(instrument, debt)) {
          await strikeOut(instrument, [debtor])
          continue
        }
        if (isJudged) debt.settings = leaveOutOthers(instrument, debt)
        const isSetUpAnew = isJudged && !hasMark(instrument, debt)
        // An earlier version lent no whole groups for a function test, and left the rest of the plan at defaults.
        const leavesDefaults = Boolean(debt.endScript || (debt.isSaved && debt.settings.every(loan => loan.standIn)))
        open.push({ debtor, isUnjudged, isSetUpAnew, leavesDefaults })
      }
      return open
    },

    /** For an instrument that takes commands. All stays owed until every command was taken; gives those that were not. */
    async giveBack(instrument: OrvexInstrument, debtor: Debtor): Promise<NotTaken[]> {
      const debt = findOwed(instrument, debtor)
      if (!debt) return []
      const isOther = await attempt(instrument, () => requireSameInstrument(instrument))
      if (isOther) return [{ lead: '', ...isOther }]
      // Cut off behind the script, it would look like an instrument that was set up anew.
      const mark = debt.endScript ? undefined : debt.mark
      await keep(instrument, { [debtor]: { ...debt, mark, isHalfBack: true } })
      isGivingBack = true
      const notTaken = await send(instrument, debt).finally(() => (isGivingBack = false))
      if (notTaken.length === 0) {
        await strikeOut(instrument, [debtor])
        // Before the next test, which would take the defaults for the user's own.
        if (debt.isPartial) warnOfWork(sayOfWork('unknownAtDefaults', debtor))
        // A plan may have been made of the calibration's settings since a try that failed.
        if (debt.isHalfBack && debtor === 'calibrationPlan') useInstrumentStore().settingsRevision++
      }
      if (debt.endScript || debt.isSaved) await rereadSettings(instrument)
      return notTaken
    },
  }
})

function isReadable(debt: unknown): boolean {
  if (!isPlainRecord(debt)) return false
  const { settings, sentSince, mark = {} } = debt
  if (!Array.isArray(settings) || !Array.isArray(sentSince) || !isPlainRecord(mark)) return false
  const isLoan = (loan: unknown) => isPlainRecord(loan) && typeof loan.group === 'string' && isPlainRecord(loan.before)
  return settings.every(isLoan) && Object.values(mark).every(isPlainRecord)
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

/** Or, in its place, what was already given back. Of a whole plan the mark goes last. */
const hasMark = (instrument: Instrument, { mark = {}, settings, isHalfBack }: Debt) =>
  Object.entries(mark).every(([group, values]) => {
    const back = settings.filter(loan => isHalfBack && loan.standIn && loan.group === group)
    const sources = [values, ...back.map(({ before }) => before)]
    return Object.keys(values).every(name => hasOneOf(instrument, group, name, sources))
  })

/** Without the values that somebody has set in place of the stand-ins, or of what was already given back. */
function leaveOutOthers(instrument: Instrument, { settings, hasStandIns, endScript }: Debt): Debt['settings'] {
  if (!hasStandIns || endScript) return settings
  return settings.map(loan => ({
    ...loan,
    before: pick(
      loan.before,
      name => !loan.standIn || hasOneOf(instrument, loan.group, name, [loan.standIn, loan.before]),
    ),
  }))
}

/** Of a whole group all that can be set, for newer firmware may tell more, and that is not lent by itself. */
function isLent(
  { protocol }: OrvexInstrument,
  borrowed: readonly BorrowedSettings[],
  { group, standIn }: BorrowedSettings,
  name: string,
): boolean {
  if (standIn) return name in standIn
  if (borrowed.some(loan => loan.group === group && name in (loan.standIn ?? {}))) return false
  return findProtocolFunction(protocol, setterOf(group))?.hasParameter(name) === true
}

/** Only what differs: the others need no command. */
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
