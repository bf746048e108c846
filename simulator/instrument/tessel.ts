/*
 * Answers the two-letter commands of a first-generation instrument, with its state, baud rate and
 * deployment held in variables of the closure. `answer` drops what the present state doesn't take
 * and gives the rest to `carryOut`. A change of mode or rate that a command asks for waits in
 * `afterReply`, so the caller must call `replied` once the reply is out. A break during a
 * measurement changes the state at once.
 */
import { codes } from '../codes'
import { ack, nack } from '../peer/replies'
import { toBcd, writeBcdClock, writeHardware, writeHead, writeVelocityStructure } from '../records/first-generation'
import { createClock } from './clock'
import { states, type Instrument, type State } from './instrument'
import { createRecorder } from './recorder'

const heads = { ondrel: 'OND 1234', welm: 'WEL 2234', pellix: 'PEL 3234' }
const rates = [300, 600, 1200, 2400, 4800, 9600, 19_200, 38_400, 57_600, 115_200]

/** Commands and the number of their argument bytes. */
const argumentBytes: Record<string, number> = {
  ...Object.fromEntries(
    'II RC GC GH GP GA BV ID PD TC ST SD AD SR AS AM NM NS CO MC RM MM'.split(' ').map(name => [name, 0]),
  ),
  ...{ SC: 6, BR: 2, SB: 4, WI: 4, MI: 2, CC: 512 },
  // Asked during a measurement, after a halting NUL. They stand last, for they begin like others.
  ...{ '\0': 0, A: 0, M: 0, I: 0 },
}
/**
 * Tested against the whole command, so during a measurement one such as GC gets no answer; a break
 * is handled before this test.
 */
const takenWhileMeasuring = /^(A|M|I|MM)$/

/** First-generation instrument: two-letter commands, binary structures, every reply ended by 06 06. */
export function createTesselInstrument(family: keyof typeof heads, startRate = 9600): Instrument {
  const clock = createClock()
  const head = writeHead(heads[family], family === 'pellix' ? 6000 : 1000)
  const hardware = writeHardware(heads[family])
  let deployment: Buffer = Buffer.alloc(512)
  let current: State = 'command'
  let start = clock.now()
  let rate = startRate
  let afterReply: (() => void) | undefined

  const enter = (state: State) => {
    // The start moves only on entering a measurement, so afterwards it still tells when the last
    // one began.
    if (state === 'measuring') start = clock.now()
    current = state
    instrument.stateChanged?.(state)
  }
  const enterLater = (state: State) => {
    afterReply = () => enter(state)
    return ack()
  }

  const instrument: Instrument = {
    name: heads[family],
    serialNumber: Number(heads[family].slice(4)),
    get state() {
      return current
    },
    get start() {
      return start
    },
    enter,
    form: {
      interrupt: codes.breakString,
      unterminated: {
        '@@@@@@': 6,
        ...Object.fromEntries(Object.entries(argumentBytes).map(([name, length]) => [name, name.length + length])),
      },
    },
    settings: new Map(),
    recorder: createRecorder(clock.now),
    clock,
    logs: new Map(),
    getRate: () => rate,
    answer(command) {
      // A break leads out of a measurement into `confirmation`, from where MC goes on to command
      // mode; in other states it is merely acknowledged.
      if (command === codes.breakString) {
        if (current === 'measuring') enter('confirmation')
        return ack()
      }
      if (command === '@@@@@@') return undefined
      if (command === '\0' || (current === 'measuring' && !takenWhileMeasuring.test(command))) return undefined
      // Latin-1 turns each character into the byte of the same value, so binary arguments survive;
      // a one-letter command leaves them empty.
      const [name, given] = [command.slice(0, 2), Buffer.from(command.slice(2), 'latin1')]
      return carryOut(name, given)
    },
    replied() {
      // Cleared before it runs, so that an action happens once, however often `replied` is called.
      const action = afterReply
      afterReply = undefined
      action?.()
    },
    wake: () => undefined,
    measure: () => ({
      sources: [{ intervalMs: 1000, write: time => writeVelocityStructure(time) }],
      isSending: true,
    }),
    restart: () => enter('command'),
  }
  return instrument

  function carryOut(name: string, given: Buffer): string {
    switch (name) {
      case 'II':
        // The state's code and a zero byte after it: a little-endian word.
        return ack(String.fromCharCode(states[current], 0))
      case 'A':
      case 'M':
        return ack('\x3c\0')
      case 'GP':
        return ack(hardware.toString('latin1'))
      case 'GH':
        return ack(head.toString('latin1'))
      case 'GC':
        return ack(deployment.toString('latin1'))
      case 'GA':
        return ack(Buffer.concat([hardware, head, deployment]).toString('latin1'))
      case 'ID':
        return ack(heads[family].padEnd(14))
      case 'BV':
        return ack('\x70\x30')
      case 'RC':
        return ack(writeBcdClock(clock.now()).toString('latin1'))
      case 'SC': {
        const [year, month, day, hour, minute, second] = [...given].map(byte => (byte >> 4) * 10 + (byte & 15))
        // Reading the two digits and writing them back must give the same byte: 0x1A reads as 20,
        // which is written 0x20, so the command is refused and the clock stays.
        const isDate = month >= 1 && month <= 12 && given.every(byte => toBcd((byte >> 4) * 10 + (byte & 15)) === byte)
        if (!isDate) return nack()
        clock.set(new Date(Date.UTC(2000 + year, month - 1, day, hour, minute, second)))
        return ack()
      }
      case 'CC':
        deployment = given
        return ack()
      // The digits 55 pick place 5, which is 9600 baud. The new rate waits for `replied`, or the
      // acknowledgement would go out at a rate that the other side doesn't use yet.
      case 'BR': {
        // The digit of the rate's place in the list, twice.
        const next = given[0] === given[1] ? rates[given[0] - 0x30] : undefined
        if (next) afterReply = () => void (rate = next)
        return ack()
      }
      case 'SB':
        return given.toString('latin1') === codes.saveBaudRateCode ? ack() : nack()
      case 'MC':
        return enterLater('command')
      case 'RM':
        return enterLater('retrieval')
      case 'CO':
      case 'ST':
      case 'SR':
      case 'SD':
        return enterLater('measuring')
      default:
        return ack()
    }
  }
}
