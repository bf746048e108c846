import { codes } from '../codes'
import type { Model } from '../models/model'
import { ack, crlf, ok, toNmea } from '../peer/replies'
import { planCompass } from '../records/compass'
import { makeRecords, planRecords, type Source } from '../records/plan'
import { writeText } from '../records/writers'
import { createClock, formatTime, readTime } from './clock'
import { states, type Instrument, type State } from './instrument'
import { createRecorder } from './recorder'
import { Refusal } from './refusal'
import { changeGroups, findGroup, readGroups, splitOnce, storeSettings, type Group } from './settings'

/** Limits of a text: the characters that it may consist of. */
const anyText = "(['a';'z'];['A';'Z'];['0';'9'];' ';'.';'_';'-';'/')"

const telemetryFile = 'telemetry.bin'

const extensions: Record<string, string> = { ondrel2: 'odl', pellix2: 'plx2' }

/** Commands that an instrument takes while it asks whether the measurement shall be ended. */
const takenInConfirmation = /^(MC|RM|CO|INQ|ID|READID|GETSTATE|READSTATE|GETERROR|READERROR|BBPWAKEUP)$/
const takenInBootloader = /^(INQ|ID|READID|EE|WF|BBPWAKEUP)$/

/** Second-generation instrument: plain text commands and sentences, settings in groups. */
export function createOrvexInstrument(model: Model, isTurned = false): Instrument {
  const clock = createClock()
  const recorder = createRecorder(clock.now, () => [
    [`A${model.serialNumber}_001.${extensions[model.family] ?? 'orvex'}`, recordPast()],
  ])
  const logs = new Map([[model.family === 'pellix2' ? 'NVM' : 'SYS', [`${clock.text()} : Power on`]]])
  const factory = () => changeGroups(readGroups(...model.settings), ...model.changes)
  const settings = factory()
  const saved = factory()
  const acknowledged = new Set(model.acknowledged.split(/\s+/))
  let lastError = new Refusal('No error', '', 0)
  let current: State = 'command'
  let start = clock.now()
  let startTime: Date | undefined
  let compass: Source[] | undefined
  let idleSinceMs = Date.now()
  let isAsleep = false
  let afterReply: (() => void) | undefined
  let giveUp: NodeJS.Timeout | undefined

  const enter = (state: State) => {
    if (state === 'measuring' && instrument.state !== 'confirmation') start = startTime ?? clock.now()
    startTime = undefined
    current = state
    clearTimeout(giveUp)
    if (state === 'confirmation') {
      // Nobody confirmed that the measurement shall end.
      giveUp = setTimeout(() => enter('measuring'), 1000 * (Number(read('INST', 'CFMTOUT')) || 60)).unref()
    }
    instrument.stateChanged?.(state)
  }
  const read = (group: string, name: string) => settings.get(group)?.get(name)?.value ?? ''
  let rate = Number(read('INST', 'BR'))

  const instrument: Instrument = {
    name: model.name,
    serialNumber: model.serialNumber,
    get state() {
      return current
    },
    get start() {
      return start
    },
    enter,
    form: { interrupt: codes.breakString, unterminated: { '@@@@@@': 6, EE: 2, WF: 2 } },
    settings,
    recorder,
    clock,
    logs,
    getRate: () => rate,
    answer(command, isNmea) {
      if (command === codes.breakString) return interrupt()
      if (command === '@@@@@@' || fellAsleep()) return undefined
      try {
        return carryOut(command, isNmea)
      } catch (failure) {
        if (!(failure instanceof Refusal)) throw failure
        lastError = failure
        return `ERROR${crlf}`
      }
    },
    replied() {
      const action = afterReply
      afterReply = undefined
      action?.()
    },
    wake() {
      isAsleep = false
      idleSinceMs = Date.now()
    },
    measure() {
      if (compass) return { sources: compass, isSending: true }
      const file = read('PLAN', 'FN').replaceAll('"', '')
      return {
        sources: planRecords({ ...model, settings, isTurned }),
        opening: writeText(model.family, describe()),
        isSending: model.family === 'dvl' || read('PLAN', 'SO') === '1',
        file: file === '' ? undefined : file,
      }
    },
    restart() {
      copy(saved, settings)
      rate = Number(read('INST', 'BR'))
      enter('command')
      instrument.wake()
    },
  }
  return instrument

  /** The text that recordings begin with: identity, clock, hardware and settings as command replies. */
  function describe() {
    const isPellix = model.family === 'pellix2'
    const lines = [...settings].map(([name, group]) => {
      const keyword = /^(GET|READ)|LIST$/.test(name) ? name : `GET${name}`
      return `${keyword},${joinFields(readFields(group), [], true)}`
    })
    const identity = `${isPellix ? 'READID' : 'ID'},STR="${model.name}",SN=${model.serialNumber}`
    return [identity, `${isPellix ? 'READ' : 'GET'}CLOCKSTR,TIME="${clock.text()}"`, ...lines, ''].join(crlf)
  }

  /** A day's data, or a shorter time's where they come quickly. */
  function recordPast() {
    const sources = planRecords({ ...model, settings })
    const spanMs = Math.min(86_400_000, 2000 * Math.min(...sources.map(({ intervalMs }) => intervalMs)))
    const start = clock.now().getTime() - spanMs
    const counters = sources.map(() => 0)
    const records = makeRecords(sources, start, spanMs, counters)
    return Buffer.concat([writeText(model.family, describe()), ...records])
  }

  function interrupt() {
    instrument.wake()
    if (instrument.state === 'measuring') enter('confirmation')
    return model.family === 'pellix2' ? ok('Pellix') : ok()
  }

  /** In command mode instruments save power after a while without commands; then only a break wakes them. */
  function fellAsleep() {
    const timeoutMs = 1000 * Number(read('INST', 'CMTOUT'))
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
    if (!isTaken || (instrument.state === 'measuring' && /^(MC|RM)$/.test(keyword))) {
      throw new Refusal(`Command not accepted in mode ${states[instrument.state]}`, '', 11)
    }
    const given = readArguments(rest)
    const text = (name: string) => given.get(name)?.replaceAll('"', '') ?? ''
    const requireCode = () => {
      if (text('CODE') !== codes.confirmCode) throw new Refusal('Wrong confirmation code')
    }
    const answerFields = (fields: [string, string][]) => ok(joinFields(fields, [...given.keys()], isNmea))

    switch (keyword) {
      case 'INQ':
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
        return answerFields([
          ['NUM', String(lastError.number)],
          ['STR', `"${lastError.message}"`],
          ['LIM', `"${lastError.limits.replaceAll('"', "'")}"`],
        ])
      case 'GETERRORNUM':
        return ok(String(lastError.number))
      case 'GETERRORSTR':
        return ok(lastError.message)

      case 'MC':
        afterReply = () => enter('command')
        return ok()
      case 'RM':
        afterReply = () => enter('retrieval')
        return ok()
      case 'COMPASSCONT':
        if (model.family === 'pellix2') break
        compass = planCompass(isNmea)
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
        const time = given.has('TIME') ? readTime(text('TIME')) : clock.now()
        const secondsToStart = Math.round((time.getTime() - clock.now().getTime()) / 1000)
        if (!(secondsToStart > -60)) throw new Refusal('Deployment time has passed')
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
        return ack()

      case 'GETCLOCK':
      case 'READCLOCK':
        return answerFields(clock.fields())
      case 'GETCLOCKMS':
        return answerFields([...clock.fields(), ['MSEC', String(clock.now().getUTCMilliseconds())]])
      case 'SETCLOCK':
      case 'WRITECLOCK': {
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
        setClock(readTime(text('TIME')))
        given.delete('TIME')
        storeSettings(settings.get('CLOCKZONE') ?? new Map(), given)
        return ok()
      }

      case 'SAVE':
        copy(settings, saved, groupsOf(given))
        return ok()
      case 'SETDEFAULT':
      case 'LOADDEFAULT':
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
        return recorder.download(
          keyword === 'DOWNLOADTM' ? telemetryFile : text('FN') || recorder.names[Number(text('FID'))],
          {
            start: Number(text('SA')),
            length: Number(text('LEN')),
            check: text('CRC') === '1' ? 'crc' : text('CKS') === '1' ? 'cks' : 'none',
          },
        )
      case 'ADDLINE':
        recorder.append(text('FN'), Buffer.from(`${text('DATA')}${crlf}`))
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
      case 'INVALIDATE FIRMWARE':
        requireCode()
        return ok()

      case 'ADDLOG': {
        const name = text('NAME') || 'NVM'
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
    storeSettings(group, given)
    if (name === 'INST' && given.has('BR')) afterReply = () => void (rate = Number(read('INST', 'BR')))
    return ok()

    function listFields(fields: Group) {
      given.clear()
      return answerFields(readFields(fields))
    }
  }

  function secondsSinceStart() {
    return Math.max(0, Math.round((clock.now().getTime() - start.getTime()) / 1000))
  }

  function setClock(time: Date) {
    if (Number.isNaN(time.getTime())) throw new Refusal('Invalid date')
    clock.set(time)
  }

  function groupsOf(flags: Map<string, string | undefined>) {
    // What belongs to the instrument and not to its next deployment.
    const own = /^(INST|USER|ETH|NVOL|SWPARAMS|CAL.*|PROD.*)$/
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
  const unknown = asked.find(name => !known.has(name))
  if (unknown !== undefined) throw new Refusal(`Unknown argument ${unknown}`)
  const chosen = asked.length > 0 ? asked.map(name => [name, known.get(name)]) : fields
  return chosen.map(([name, value]) => (isNmea ? `${name}=${value}` : value)).join(',')
}

/** Splits `FN="a,b",SA=0,CONFIG`; a bare name has no value. */
function readArguments(text: string): Map<string, string | undefined> {
  const parts = text === '' ? [] : text.split(/,(?=(?:[^"]*"[^"]*")*[^"]*$)/)
  return new Map(parts.map(part => (part.includes('=') ? splitOnce(part, '=') : [part, undefined])))
}

function copy(from: ReadonlyMap<string, Group>, to: Map<string, Group>, names: Iterable<string> = from.keys()) {
  for (const name of names) {
    const group = from.get(name)
    if (group) to.set(name, new Map([...group].map(([key, setting]) => [key, { ...setting }])))
  }
}
