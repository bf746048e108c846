/*
 * Simulates a second-generation instrument as one closure whose variables hold its state. `answer`
 * sends a break to `interrupt` and other commands to `carryOut`, which checks the state, parses
 * the arguments and tries its own cases, then the model's acknowledged keywords, its listings and
 * at last the settings groups. A `Refusal` thrown on the way becomes an error reply and is kept
 * for a later query. Work that must follow the reply waits in `afterReply` until the caller calls
 * `replied`. Commands change `settings`; SAVE copies them to `saved`, to which `restart` goes
 * back.
 */
import { codes } from '../codes'
import { createFirmware } from '../firmware/firmware'
import type { Model } from '../models/model'
import { ack, crlf, ok, toNmea } from '../peer/replies'
import { planCompass, planCompassRecords } from '../records/compass'
import { makeRecords, planRecords, type Source } from '../records/plan'
import { writeText } from '../records/writers'
import { createClock, formatTime, readTime } from './clock'
import { listDataset } from './dataset'
import { states, type Instrument, type State } from './instrument'
import { createMagnetometer } from './magnetometer'
import { checkPlan } from './plan-checks'
import { createRecorder } from './recorder'
import { Refusal } from './refusal'
import { changeGroups, findGroup, readGroups, splitOnce, storeSettings, type Group } from './settings'

/** Limits of a text: the characters that it may consist of. */
const anyText = "(['a';'z'];['A';'Z'];['0';'9'];' ';'.';'_';'-';'/')"

const telemetryFile = 'telemetry.bin'

/** Commands that an instrument takes while it asks whether the measurement shall be ended. */
const takenInConfirmation = /^(MC|RM|CO|INQ|ID|READID|GETSTATE|READSTATE|GETERROR|READERROR|BBPWAKEUP)$/
const takenInBootloader = /^(INQ|ID|READID|EE|WF|VALIDATE|BBPWAKEUP)$/

/** Second-generation instrument: plain text commands and sentences, settings in groups. */
export function createOrvexInstrument(model: Model): Instrument {
  const clock = createClock()
  // The callback reads `settings` and `logs`, which are declared further down, so it must not run
  // before they are initialised.
  const recorder = createRecorder(clock.now, () =>
    listDataset({
      ...model,
      configuration: describe(),
      recording: recordPast(settings),
      recordAverages: () => recordPast(withoutBursts()),
      systemLog: logs.get('SYS') ?? [],
    }),
  )
  const logs = new Map([[model.family === 'pellix2' ? 'NVM' : 'SYS', [`${clock.text()} : Power on`]]])
  const factory = () => changeGroups(readGroups(...model.settings), ...model.changes)
  // The working set and the saved one come from separate calls, so that a change to one does not
  // show in the other before SAVE. Both maps are handed to the firmware too, so they are refilled
  // in place and never replaced.
  const settings = factory()
  const saved = factory()
  const firmware = createFirmware(model, [settings, saved])
  const { bootloader } = firmware
  const magnetometer = createMagnetometer(model.family)
  const acknowledged = new Set(model.acknowledged.split(/\s+/))
  let lastError = new Refusal('No error', '', 0)
  let current: State = 'command'
  let start = clock.now()
  let startTime: Date | undefined
  let compass: Source[] | undefined
  let idleSinceMs = Date.now()
  let isAsleep = false
  let isCouplerClosed = true
  /** New firmware has been validated and not been asked for its state yet. */
  let isFirstRun = false
  // Set to 2 by '@@@@@@'. The next two breaks find 2 and 1 and get text, the third finds 0 and may
  // get a bare acknowledgement.
  let breaksOfWakeUp = 0
  // Holds one action at most; a second assignment before `replied` would displace the first.
  let afterReply: (() => void) | undefined
  let giveUp: NodeJS.Timeout | undefined

  const enter = (state: State) => {
    // Has to run before `current` changes, as it looks at the state being left. Coming back from
    // confirmation keeps the old start, so a measurement that was not ended goes on as the same
    // one.
    if (state === 'measuring' && instrument.state !== 'confirmation') start = startTime ?? clock.now()
    startTime = undefined
    current = state
    // From here on breaks and restarts lead to the bootloader, until the firmware counts as valid
    // again.
    if (state === 'bootloader') firmware.isValid = false
    clearTimeout(giveUp)
    // A CFMTOUT that is missing or 0 counts as 60 s. The timer was cleared just before, so leaving
    // confirmation by any way cancels it, and `unref` lets the process end while it is pending.
    if (state === 'confirmation') {
      // Nobody confirmed that the measurement shall end.
      giveUp = setTimeout(() => enter('measuring'), 1000 * (Number(read('INST', 'CFMTOUT')) || 60)).unref()
    }
    instrument.stateChanged?.(state)
  }
  const read = (group: string, name: string) => settings.get(group)?.get(name)?.value ?? ''
  const readHardIron = () => ['HX', 'HY', 'HZ'].map(name => Number(read('USER', name)))
  /** A Drussel has no setting for it. */
  const readRate = () => Number(read('INST', 'BR')) || 115_200
  // Kept apart from the setting BR, because a new rate is stored at once but may only take effect
  // after the reply.
  let rate = readRate()

  const instrument: Instrument = {
    name: model.name,
    serialNumber: model.serialNumber,
    // A getter, since `current` is reassigned; a plain property would stay at 'command'.
    get state() {
      return current
    },
    get start() {
      return start
    },
    enter,
    form: { interrupt: codes.breakString, unterminated: { '@@@@@@': 6, EE: 2, WF: 2 }, bypass: bootloader.takePackets },
    firmware,
    magnetometer,
    settings,
    recorder,
    clock,
    logs,
    getRate: () => rate,
    answer(command, isNmea) {
      // Comes before the sleep check, because a break is what wakes the instrument.
      if (command === codes.breakString) return interrupt()
      if (command === '@@@@@@') breaksOfWakeUp = 2
      // A sleeping instrument stays silent: undefined means no reply at all, not an empty one.
      if (command === '@@@@@@' || fellAsleep()) return undefined
      try {
        return carryOut(command, isNmea)
      } catch (failure) {
        // Only refusals are part of the simulation. Anything else is a programming error and goes
        // on to the caller.
        if (!(failure instanceof Refusal)) throw failure
        lastError = failure
        return `ERROR${crlf}`
      }
    },
    keepError: reason => void (lastError = new Refusal(reason)),
    replied() {
      const action = afterReply
      // Emptied before the action runs, so that it cannot run twice, even if it leads back here.
      afterReply = undefined
      action?.()
    },
    wake() {
      isAsleep = false
      idleSinceMs = Date.now()
    },
    measure() {
      // A compass stream goes before the plan until START or DEPLOY clears it. CO does not, so the
      // stream resumes after an unconfirmed break.
      if (compass) return { sources: compass, isSending: true }
      const file = read('PLAN', 'FN').replaceAll('"', '')
      // By this name a Pellix2's plan shows that somebody is about to turn it.
      const isTurned = model.family === 'pellix2' && file === 'CompCal'
      return {
        sources: isTurned
          ? planCompassRecords(magnetometer, readHardIron(), model.serialNumber)
          : planRecords({ ...model, settings }),
        opening: writeText(model.family, describe()),
        isSending: model.family === 'dvl' || read('PLAN', 'SO') === '1',
        file: file === '' ? undefined : file,
      }
    },
    restart() {
      // The rate is read after this copy, so an unsaved BR is lost along with the other unsaved
      // settings.
      copy(saved, settings)
      rate = readRate()
      enter(firmware.isValid ? 'command' : 'bootloader')
      instrument.wake()
    },
  }
  return instrument

  /** The text that recordings begin with: identity, clock, hardware and settings as command replies. */
  function describe() {
    const isPellix = model.family === 'pellix2'
    const groups = [...settings].filter(([name]) => name !== 'CLOCKZONE')
    const lines = groups.map(([name, group]) => {
      // Names that already read as commands stay as they are, others get a prefix: PLAN becomes
      // GETPLAN.
      const keyword = /^(GET|READ)|LIST$/.test(name) ? name : `GET${name}`
      return `${keyword},${joinFields(readFields(group), [], true)}`
    })
    const identity = `${isPellix ? 'READID' : 'ID'},STR="${model.name}",SN=${model.serialNumber}`
    // The time zone is joined to the clock's line here, which is why CLOCKZONE was left out of the
    // groups above.
    const time = joinFields([['TIME', `"${clock.text()}"`], ...readFields(settings.get('CLOCKZONE'))], [], true)
    return [identity, `${isPellix ? 'READ' : 'GET'}CLOCKSTR,${time}`, ...lines, ''].join(crlf)
  }

  /** A day's data, or a shorter time's where they come quickly. */
  function recordPast(plan: ReadonlyMap<string, Group>) {
    const sources = planRecords({ ...model, settings: plan })
    // The span is 2000 times the shortest interval, a day at most. One record a second gives
    // 2,000,000 ms, about 33 minutes; one a minute would give 120,000,000 ms and is cut to
    // 86,400,000.
    const spanMs = Math.min(86_400_000, 2000 * Math.min(...sources.map(({ intervalMs }) => intervalMs)))
    const start = clock.now().getTime() - spanMs
    const counters = sources.map(() => 0)
    const records = makeRecords(sources, start, spanMs, counters)
    return Buffer.concat([writeText(model.family, describe()), ...records])
  }

  function withoutBursts() {
    // Works on a copy, so that leaving out the bursts does not touch the live plan.
    const plan = new Map<string, Group>()
    copy(settings, plan)
    return changeGroups(plan, 'PLAN BURST=0')
  }

  function interrupt() {
    instrument.wake()
    if (instrument.state === 'measuring') enter('confirmation')
    // The two sides are equal in two cases: valid firmware while still in the bootloader, which
    // moves on to command mode, and invalid firmware outside it, which drops into the bootloader.
    // Otherwise the state stays.
    if (firmware.isValid === (instrument.state === 'bootloader')) enter(firmware.isValid ? 'command' : 'bootloader')
    // The breaks behind a wake-up get text even from the bootloader, or it would pass for a first-generation instrument.
    const isBare = breaksOfWakeUp-- <= 0
    if (isBare && (isFirstRun || !firmware.isValid)) return ack()
    return model.family === 'pellix2' ? ok('Pellix') : ok()
  }

  /** In command mode instruments save power after a while without commands; then only a break wakes them. */
  function fellAsleep() {
    const timeoutMs = 1000 * Number(read('INST', 'CMTOUT'))
    // No timer puts it to sleep; the idle time is judged when the next command comes, before that
    // command resets it. With CMTOUT=300, a command after 301 s finds it asleep. A missing or zero
    // CMTOUT turns this off. Once set, the flag stays until `wake`.
    if (instrument.state === 'command' && timeoutMs > 0 && Date.now() - idleSinceMs > timeoutMs) isAsleep = true
    idleSinceMs = Date.now()
    return isAsleep
  }

  function carryOut(command: string, isNmea: boolean): string | undefined {
    const [keyword, rest] = splitOnce(command, ',')
    const isTaken =
      instrument.state === 'command' ||
      instrument.state === 'retrieval' ||
      (instrument.state === 'bootloader' ? takenInBootloader : takenInConfirmation).test(keyword)
    // While measuring, the list for confirmation applies too, but MC and RM are held back: a break
    // has to ask for confirmation first.
    if (!isTaken || (instrument.state === 'measuring' && /^(MC|RM)$/.test(keyword))) {
      throw new Refusal(`Command not accepted in mode ${states[instrument.state]}`, '', 11)
    }
    const given = readArguments(rest)
    // Missing arguments and bare names both give an empty text, which `Number` turns into 0. Where
    // the difference matters, use `given.has`.
    const text = (name: string) => given.get(name)?.replaceAll('"', '') ?? ''
    const requireCode = () => {
      if (text('CODE') !== codes.confirmCode) throw new Refusal('Wrong confirmation code')
    }
    const answerFields = (fields: [string, string][]) => ok(joinFields(fields, [...given.keys()], isNmea))

    // A `break` inside a case does not end in a reply. It goes on to the lookups below the switch,
    // so a keyword of another family is refused as unknown unless the model itself provides for
    // it.
    switch (keyword) {
      case 'INQ':
        isFirstRun = false
        return ok(String(states[instrument.state]))
      case 'ID':
      case 'READID':
        // Each family knows one of the two only.
        if ((keyword === 'READID') !== (model.family === 'pellix2')) break
        return answerFields([
          ['STR', `"${model.name}"`],
          ['SN', String(model.serialNumber)],
        ])
      case 'GETSTATE':
      case 'READSTATE':
        return answerFields([
          ['MODE', String(states[instrument.state])],
          ['DEPTIME', '0'],
          ['MEASTIME', String(instrument.state === 'measuring' ? secondsSinceStart() : 0)],
          ['CURRTIME', `"${clock.text()}"`],
          ['WAKEUP', '2'],
          ['INTPROC', '0'],
        ])
      case 'GETERROR':
      case 'READERROR':
        // The limits stand inside a quoted field, so their own double quotes become single ones.
        return answerFields([
          ['NUM', String(lastError.number)],
          ['STR', `"${lastError.message}"`],
          ['LIM', `"${lastError.limits.replaceAll('"', "'")}"`],
        ])
      case 'READIMCCT':
        if (model.family !== 'ondrel2') break
        // Somebody opens the modem's coupler for one reading and closes it for the next.
        isCouplerClosed = !isCouplerClosed
        return answerFields([
          ['STATUS', isCouplerClosed ? '"GOOD"' : '"BAD"'],
          ['Z', isCouplerClosed ? '180' : '4'],
        ])
      case 'GETERRORNUM':
        return ok(String(lastError.number))
      case 'GETERRORSTR':
        return ok(lastError.message)

      case 'MC':
        // The state changes after the reply, so whoever listens to `stateChanged` does not hear of
        // it before the answer is out.
        afterReply = () => enter('command')
        return ok()
      case 'RM':
        afterReply = () => enter('retrieval')
        return ok()
      case 'COMPASSCONT':
        if (model.family === 'pellix2') break
        // The turning and the hard iron offsets are taken as they are at this moment, and the form
        // of the command decides that of the stream.
        compass = planCompass(magnetometer, readHardIron(), isNmea)
        afterReply = () => enter('measuring')
        return ok()
      case 'START':
        compass = undefined
        afterReply = () => enter('measuring')
        return ok()
      case 'CO':
        afterReply = () => enter('measuring')
        return ok()
      case 'DEPLOY': {
        checkPlan(settings)
        const time = given.has('TIME') ? readTime(text('TIME')) : clock.now()
        const secondsToStart = Math.round((time.getTime() - clock.now().getTime()) / 1000)
        // Up to a minute late is forgiven: 30 s ago passes and is answered with 0, 60 s ago is
        // refused. Written as a negation because an unreadable time gives NaN, which fails every
        // comparison and so is refused as well.
        if (!(secondsToStart > -60)) throw new Refusal('Deployment time has passed')
        // Waits here until `enter` makes it the start of the measurement; any change of state uses
        // it up.
        startTime = time
        compass = undefined
        afterReply = () => enter('measuring')
        return ok(String(Math.max(0, secondsToStart)))
      }
      case 'POWERDOWN':
        afterReply = () => void (isAsleep = true)
        return ok()
      case 'EE':
        afterReply = () => enter('bootloader')
        return ack()
      case 'WF':
        // In command mode WF is acknowledged too, but nothing is prepared for writing.
        if (instrument.state === 'bootloader') bootloader.beginWriting()
        return ack()
      case 'VALIDATE': {
        const image = bootloader.readImage()
        if (!image) throw new Refusal('No valid image')
        firmware.install(image)
        isFirstRun = true
        return ok()
      }

      case 'GETCLOCK':
      case 'READCLOCK':
        return answerFields(clock.fields())
      case 'GETCLOCKMS':
        return answerFields([...clock.fields(), ['MSEC', String(clock.now().getUTCMilliseconds())]])
      case 'SETCLOCK':
      case 'WRITECLOCK': {
        // Relies on `fields` listing year to second in this order. A missing part becomes NaN and
        // the date is refused, while HOUR=0 passes, as '0' is a text that is not empty.
        const [year, month, day, hour, minute, second] = clock.fields().map(([name]) => Number(text(name) || NaN))
        setClock(new Date(Date.UTC(year, month - 1, day, hour, minute, second)))
        return ok()
      }
      case 'GETCLOCKSTR':
      case 'READCLOCKSTR':
      case 'GETCLOCKSTRMS':
        return answerFields([['TIME', `"${clock.text()}"`], ...readFields(settings.get('CLOCKZONE'))])
      case 'SETCLOCKSTR':
      case 'WRITECLOCKSTR': {
        // Goes first, so that a refused time leaves the zone unchanged. TIME is then removed
        // because the rest is stored as fields of CLOCKZONE.
        setClock(readTime(text('TIME')))
        given.delete('TIME')
        storeSettings(settings.get('CLOCKZONE') ?? new Map(), given)
        return ok()
      }

      case 'SAVE':
        // A plan is checked before it is copied, so a refused one leaves the saved settings alone.
        // Without any flag no group is chosen and the reply is still OK.
        if (given.has('CONFIG') || given.has('ALL')) checkPlan(settings)
        copy(settings, saved, groupsOf(given))
        return ok()
      case 'SETDEFAULT':
      case 'LOADDEFAULT':
        // Changes the working settings alone; a restart brings the saved ones back unless SAVE
        // follows.
        copy(factory(), settings, groupsOf(given))
        return ok()

      case 'RECSTAT': {
        const free = recorder.capacity - recorder.used()
        return answerFields([
          ['SS', '512'],
          ['CS', '32768'],
          ['FC', String(free)],
          ['TC', String(recorder.capacity)],
          ['VS', String(recorder.capacity)],
          ['FF', String(1000 - recorder.names.length)],
          ['TF', '1000'],
          ['PNM', '"SD16G 1.0"'],
        ])
      }
      case 'READRECSTATUS':
        return answerFields([
          ['VS', String(recorder.capacity)],
          ['FS', String(recorder.capacity - recorder.used())],
          ['TF', '1000'],
          ['FF', String(1000 - recorder.names.length)],
        ])
      case 'LISTFILES': {
        if (model.family === 'drussel') {
          return ok(
            ...recorder.names.map((name, index) => `FID=${index},TSTART=0,TEND=0,LEN=${recorder.read(name).length}`),
          )
        }
        const lines = text('OPT') === 'la' ? recorder.listLong() : recorder.names
        // File lists carry no keyword in their sentences.
        return isNmea ? [...lines.map(line => `"${line}"`), 'OK'].map(toNmea).join('') : ok(...lines)
      }
      case 'DOWNLOAD':
      case 'DOWNLOADTM':
        // Files can be asked for by name or by their index in the list: FID=1 is the second one.
        // With neither, the empty FID counts as 0 and gives the first.
        return recorder.download(
          keyword === 'DOWNLOADTM' ? telemetryFile : text('FN') || recorder.names[Number(text('FID'))],
          {
            start: Number(text('SA')),
            length: Number(text('LEN')),
            check: text('CRC') === '1' ? 'crc' : text('CKS') === '1' ? 'cks' : 'none',
          },
        )
      case 'ADDLINE':
        recorder.append(text('FN'), Buffer.from(text('DATA'), 'base64'))
        return ok()
      case 'ERASE':
      case 'FORMAT':
        requireCode()
        recorder.erase()
        return ok()
      case 'ERASETM':
        requireCode()
        recorder.erase(telemetryFile)
        return ok()
      case 'TMSTAT':
        return ok(String(recorder.names.includes(telemetryFile) ? recorder.read(telemetryFile).length : 0))
      // The keyword contains a space, since commands are split at the comma only. The state stays
      // as it is until the next break or restart.
      case 'INVALIDATE FIRMWARE':
        requireCode()
        firmware.isValid = false
        return ok()

      case 'ADDLOG': {
        const name = text('NAME') || 'NVM'
        // Entries without a name go to NVM, and those without a time get the instrument's own.
        logs.set(name, [...(logs.get(name) ?? []), `${text('TS') || formatTime(clock.now())} : ${text('MSG')}`])
        return ok()
      }
      case 'PRINTLOG':
      case 'LISTLOG':
        return ok(...(logs.get(text('NAME')) ?? []))
      case 'CLEARLOG':
        logs.delete(text('NAME'))
        return ok()
      case 'DELETELOG':
        logs.clear()
        return ok()
    }
    if (acknowledged.has(keyword)) return ok()
    const listing = model.listings?.[keyword]
    if (listing) {
      // Each line is read as if it were a settings group called LINE, to share the parsing of
      // fields. Arguments of the command are ignored here.
      const lines = listing.trim().split('\n')
      return ok(...lines.map(line => joinFields(readFields(readGroups(`LINE ${line}`).get('LINE')), [], isNmea)))
    }
    return useSettings(keyword, given, answerFields)
  }

  function useSettings(
    keyword: string,
    given: Map<string, string | undefined>,
    answerFields: (fields: [string, string][]) => string,
  ) {
    const found = findGroup(settings, keyword)
    if (!found) throw new Refusal(`Unknown command ${keyword}`, '', 1)
    const { name, group, use } = found
    // Fields without limits of their own get general ones, chosen by their value: a quoted value
    // is a text, any other a number.
    if (use === 'limits')
      return answerFields(
        [...group].map(([field, { value, limits }]) => [
          field,
          limits ?? (value.startsWith('"') ? anyText : '([-1000000;1000000])'),
        ]),
      )
    if (use === 'get')
      return keyword.startsWith('LIST') || keyword.endsWith('LIST')
        ? listFields(group)
        : answerFields(readFields(group))
    // The one text that is also taken without its quotes.
    if (name === 'INST' && /^\d+$/.test(given.get('RS') ?? '')) given.set('RS', `"${given.get('RS')}"`)
    storeSettings(group, given)
    // The reply still goes out at the old rate; otherwise the other end could not read it.
    if (name === 'INST' && given.has('BR')) afterReply = () => void (rate = readRate())
    return ok()

    function listFields(fields: Group) {
      // `answerFields` looks at `given` when it is called, so clearing it makes a list complete
      // whatever was asked for.
      given.clear()
      return answerFields(readFields(fields))
    }
  }

  function secondsSinceStart() {
    // A deployment that begins later has a start in the future, which counts as 0 s.
    return Math.max(0, Math.round((clock.now().getTime() - start.getTime()) / 1000))
  }

  function setClock(time: Date) {
    // An invalid date would make the clock's offset NaN and spoil every later time, so it is
    // stopped before `set`.
    if (Number.isNaN(time.getTime())) throw new Refusal('Invalid date')
    clock.set(time)
  }

  function groupsOf(flags: Map<string, string | undefined>) {
    // What belongs to the instrument and not to its next deployment.
    const own = /^(INST|USER|ETH|NVOL|SWPARAMS|CLOCKZONE|CAL.*|PROD.*)$/
    // With CONFIG, PLAN is chosen but USER is not; naming USER or giving ALL adds it. Flags that
    // match no group are passed over.
    return [...settings.keys()].filter(
      name =>
        flags.has(name) ||
        flags.has('ALL') ||
        (flags.has('CONFIG') && !own.test(name)) ||
        (flags.has('CAL') && name.startsWith('CAL')),
    )
  }
}

const readFields = (group?: Group): [string, string][] => [...(group ?? [])].map(([name, { value }]) => [name, value])

/** All fields, or those asked for by name. */
function joinFields(fields: [string, string][], asked: string[], isNmea: boolean) {
  const known = new Map(fields)
  // Asking for one unknown name refuses the whole query. Otherwise the reply follows the order of
  // the question: STR and SN asked for as SN,STR come back with SN first.
  const unknown = asked.find(name => !known.has(name))
  if (unknown !== undefined) throw new Refusal(`Unknown argument ${unknown}`)
  const chosen = asked.length > 0 ? asked.map(name => [name, known.get(name)]) : fields
  return chosen.map(([name, value]) => (isNmea ? `${name}=${value}` : value)).join(',')
}

/** Splits `FN="a,b",SA=0,CONFIG`; a bare name has no value. */
function readArguments(text: string): Map<string, string | undefined> {
  // Splits at commas with an even number of quotes behind them. In `FN="a,b",SA=0` the first comma
  // has one quote behind it and stays, the second has none and splits. If a name is repeated, the
  // last value counts.
  const parts = text === '' ? [] : text.split(/,(?=(?:[^"]*"[^"]*")*[^"]*$)/)
  return new Map(parts.map(part => (part.includes('=') ? splitOnce(part, '=') : [part, undefined])))
}

/**
 * Replaces whole groups with fresh copies of each setting, so the two maps share nothing that is
 * changed later. A reference to a group taken before the copy goes stale. Names that `from` lacks
 * are skipped, and groups not named stay as they were.
 */
function copy(from: ReadonlyMap<string, Group>, to: Map<string, Group>, names: Iterable<string> = from.keys()) {
  for (const name of names) {
    const group = from.get(name)
    if (group) to.set(name, new Map([...group].map(([key, setting]) => [key, { ...setting }])))
  }
}
