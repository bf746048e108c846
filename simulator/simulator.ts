import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Duplex } from 'node:stream'
import { codes } from './codes'
import { openDatagramSender, type DatagramSender } from './datagrams'
import { answerDiscovery } from './discovery'
import { createNetworkUpgrades, type UpgradeOrders } from './firmware/network-upgrades'
import { startFtpServer, type FtpConduct, type ServedFiles } from './ftp-server'
import type { Instrument, State } from './instrument/instrument'
import type { Magnetometer } from './instrument/magnetometer'
import { createOrvexInstrument } from './instrument/orvex'
import type { Recorder } from './instrument/recorder'
import { createTesselInstrument } from './instrument/tessel'
import { askForLogin, type Account } from './login'
import { findModel } from './models'
import type { Family } from './models/model'
import { listen, listenOnSerialLine, SerialEnd, type Line } from './peer/lines'
import { createPeer, type Conduct } from './peer/peer'
import { damageIfOrdered, type RecordDamage } from './records/frame'
import { streamRecords, type RecordStream } from './records/stream'

export interface SimulatorOptions {
  family: Family
  /** Part of a model's name; the family's usual one when left out. */
  model?: string
  link: 'serial' | 'network'
  /** Names the serial port; a new one in a temporary folder when left out. */
  path?: string
  /** Those left out are any free ones. */
  ports?: Partial<NetworkPorts>
  /** Where it listens, 127.0.0.1 when left out. Link-local ones (169.254.x.x) are made for a `discoverable` instrument. */
  address?: string
  /** Answers network discovery; needs root's rights, and there can be one such instrument at a time. */
  discoverable?: boolean
  /** Asks for this login on the command port. */
  login?: Account | boolean
  /** Left measuring, it sends its data from the start. */
  state?: State
  /** How it is turned for a compass calibration; level and without end when left out. */
  magnetometer?: Partial<Magnetometer>
  /** How many times faster than a real instrument it measures. */
  speed?: number
  /** Bits per second that the instrument starts with; at another rate it is deaf and speaks gibberish. */
  rate?: number
  /** Switched to the other serial interface, it hears nothing until the port is opened anew, as for another converter. */
  isDeafAfterSwitch?: boolean
  /** Changed settings, as `PLAN SO=1`, one group a line; what the model doesn't have is passed over. */
  settings?: string
}

interface NetworkPorts {
  command: number
  /** Pellix2 sends its data where it takes commands, and has neither this port nor the next. */
  data: number
  secondary: number
  /** The file server. */
  ftp: number
  /** The update server, which only a Pellix2 has. */
  update: number
}

export interface Order extends Conduct {
  /** Only for commands with this keyword. */
  at?: string
  /** What the instrument says when it is asked why it refused. */
  reason?: string
}

export interface Simulator {
  /** What the application opens: the serial port ... */
  readonly path: string
  /** ... or these ports of its address. */
  readonly ports: NetworkPorts
  /** Every command received so far, on whatever line, without its line end. */
  readonly received: readonly string[]
  readonly instrument: Instrument
  /** Its end of the serial line, which learns a little later what was done with the port. */
  readonly serialEnd: SerialEnd | undefined
  /** How many data records went out to somebody. */
  readonly recordsSent: number
  /** Makes the instrument difficult from now on, or for the next `times` commands; without an order it is good again. */
  order(order?: Order, times?: number): void
  /** The same for its file server. */
  orderFileServer(conduct?: FtpConduct): void
  /** Flips these bits of a data byte in the next record of that id, on the line only: its checksum is then wrong. */
  damageRecord(damage: RecordDamage): void
  /** Every command that its file server has received. */
  readonly ftpCommands: readonly string[]
  readonly upgrades: UpgradeOrders
  /** Moves its clock on. What it measures meanwhile goes to its recorder and to nobody else. */
  letTimePass(ms: number): void
  /** Pulls the cable: ports vanish and connections break. */
  pull(): Promise<void>
  /** Puts the cable back, under the same names. */
  plug(): Promise<void>
  stop(): Promise<void>
}

/**
 * Starts a simulated instrument:
 *
 *     const simulator = await startSimulator({ family: 'ondrel2', link: 'serial', rate: 9600 })
 *     open(simulator.path)
 *     simulator.order({ refusal: error(), at: 'SETPLAN' }, 1)   // the next SETPLAN only
 *     simulator.order({ dieAfter: 0, at: 'GETAVG' })            // the line breaks there
 *     simulator.order({ silent: true })
 *     simulator.order()
 *     expect(simulator.received).toContain('SAVE,CONFIG')
 *     simulator.instrument.settings.get('PLAN')?.get('SO')?.value
 *     await simulator.stop()
 */
export async function startSimulator(options: SimulatorOptions): Promise<Simulator> {
  const { family, link } = options
  const instrument = createInstrument(options)
  Object.assign(instrument.magnetometer ?? {}, options.magnetometer)
  const received: string[] = []
  const orders: { order: Order; times: number }[] = []
  const ports: NetworkPorts = { command: 0, data: 0, secondary: 0, ftp: 0, update: 0, ...options.ports }
  const { address = '127.0.0.1' } = options
  const folder = link === 'serial' && !options.path ? mkdtempSync(join(tmpdir(), 'simulator-')) : undefined
  const path = options.path ?? join(folder ?? '', 'port')
  const dataStreams = new Set<Duplex>()
  let serialEnd: SerialEnd | undefined
  let datagrams: DatagramSender | undefined
  let measurement: RecordStream | undefined
  /** Puts records of the present measurement on the recorder; gives them back, the first ones behind the opening. */
  let record = (records: Buffer[]) => records
  let recordsSent = 0
  const damages: RecordDamage[] = []
  const ftpCommands: string[] = []
  let ftpConduct: FtpConduct = {}
  let lines: Pick<Line, 'close'>[] = []
  const upgrades = createNetworkUpgrades(instrument, { pull: () => simulator.pull(), plug: () => simulator.plug() })

  const simulator: Simulator = {
    upgrades: upgrades.orders,
    path,
    ports,
    received,
    instrument,
    get serialEnd() {
      return serialEnd
    },
    get recordsSent() {
      return recordsSent
    },
    order(order, times = Infinity) {
      if (order) orders.unshift({ order, times })
      else orders.length = 0
    },
    orderFileServer: (conduct = {}) => void (ftpConduct = conduct),
    damageRecord: damage => void damages.push(damage),
    ftpCommands,
    letTimePass(ms) {
      const time = instrument.clock.now().getTime() + ms
      instrument.clock.set(new Date(time))
      const records = measurement?.skipTo(time) ?? []
      if (records.length > 0) record(records)
    },
    async pull() {
      // A measurement goes on without its cable.
      datagrams = undefined
      await Promise.all(lines.map(line => line.close()))
      lines = []
    },
    async plug() {
      if (lines.length > 0) return
      try {
        await (link === 'serial' ? plugSerial() : plugNetwork())
      } catch (failure) {
        await simulator.pull()
        throw failure
      }
    },
    async stop() {
      upgrades.stop()
      measurement?.stop()
      instrument.stateChanged = undefined
      instrument.enter('command')
      await simulator.pull()
      if (folder) rmSync(folder, { recursive: true, force: true })
    },
  }
  instrument.stateChanged = measure
  if (options.state) instrument.enter(options.state)
  await simulator.plug()
  return simulator

  function measure(state: State) {
    measurement?.stop()
    if (state !== 'measuring') return
    const { sources, opening, isSending, file } = instrument.measure()
    const now = instrument.clock.now().getTime()
    const start = Math.max(now, instrument.start.getTime())
    let isFirst = true
    record = records => {
      const all = isFirst && opening ? [opening, ...records] : records
      isFirst = false
      if (file) instrument.recorder.append(file, Buffer.concat(all))
      return all
    }
    measurement = streamRecords({ sources, start, delayMs: start - now, speed: options.speed ?? 1 }, async records => {
      const all = record(records)
      if (isSending) await sendData(all.map(sound => damageIfOrdered(sound, damages)))
    })
  }

  async function sendData(records: Buffer[]) {
    const listeners = [...dataStreams].filter(stream => !(stream instanceof SerialEnd) || stream.hostRate > 0)
    const hasDatagramListener = datagrams?.send(records)
    if (listeners.length > 0 || hasDatagramListener) recordsSent += records.length
    const bytes = Buffer.concat(records)
    await Promise.all(listeners.map(stream => new Promise<void>(resolve => stream.write(bytes, () => resolve()))))
  }

  function sendDataTo(stream: Duplex) {
    dataStreams.add(stream)
    stream.once('close', () => dataStreams.delete(stream))
  }

  async function plugSerial() {
    const line = await listenOnSerialLine(end => {
      serialEnd = end
      end.getRate = instrument.getRate
      attach(end)
      sendDataTo(end)
    }, path)
    lines.push(line)
  }

  async function plugNetwork() {
    if (options.discoverable) {
      const { name, serialNumber } = instrument
      lines.push(await answerDiscovery({ address, instrumentType: family, name, serialNumber }))
    }
    lines.push(await listenOn('command', socket => void welcome(socket)))
    const files = await startFtpServer({
      files: serveRecorder(instrument.recorder),
      commands: ftpCommands,
      password: family === 'pellix2' ? undefined : codes.ftpPassword,
      conduct: () => ftpConduct,
      port: ports.ftp,
      address,
    })
    ports.ftp = files.port
    lines.push(files)
    if (family === 'pellix2') {
      const updates = await upgrades.startServer(ports.update, address)
      ports.update = updates.port
      lines.push(updates)
      return
    }
    lines.push(await listenOn('data', sendDataTo), await listenOn('secondary', upgrades.attachBoard))
    datagrams = await openDatagramSender(ports.data, address)
    lines.push(datagrams)
  }

  async function listenOn(name: keyof NetworkPorts, onConnect: Parameters<typeof listen>[0]) {
    const line = await listen(onConnect, ports[name], address)
    ports[name] = line.port
    return line
  }

  async function welcome(socket: Parameters<Parameters<typeof listen>[0]>[0]) {
    const { login } = options
    const usual = { user: family === 'pellix2' ? codes.pellixUser : codes.user, password: codes.password }
    if (login) await askForLogin(socket, login === true ? usual : login, received)
    instrument.wake()
    attach(socket)
    if (family === 'pellix2') sendDataTo(socket)
    socket.resume()
  }

  function attach(stream: Duplex) {
    const readInterface = () => instrument.settings.get('INST')?.get('RS')?.value
    let serialInterface = readInterface()
    createPeer(stream, {
      ...instrument.form,
      received,
      answer: (command, _, isNmea) => instrument.answer(command, isNmea),
      replied() {
        instrument.replied()
        const isSwitched = serialInterface !== readInterface()
        serialInterface = readInterface()
        if (isSwitched && options.isDeafAfterSwitch && stream instanceof SerialEnd) stream.isDeafUntilClosed = true
      },
      conduct: findConduct,
    })
  }

  function findConduct(command: string): Conduct | undefined {
    const keyword = command.split(',')[0]
    const found = orders.find(({ order, times }) => times > 0 && (order.at === undefined || order.at === keyword))
    if (found) found.times--
    if (found?.order.reason) instrument.keepError?.(found.order.reason)
    return found?.order
  }
}

function serveRecorder(recorder: Recorder): ServedFiles {
  return {
    keys: () => recorder.names,
    get: name => (recorder.names.includes(name) ? recorder.read(name) : undefined),
    set(name, bytes) {
      recorder.erase(name)
      recorder.append(name, bytes)
    },
  }
}

function createInstrument({ family, model, rate, state, settings }: SimulatorOptions): Instrument {
  if (family === 'ondrel' || family === 'welm' || family === 'pellix') return createTesselInstrument(family, rate)
  const usual = findModel(family, model)
  const changes = [rate && `INST BR=${rate}`, state === 'measuring' && 'PLAN SO=1', settings].filter(
    text => typeof text === 'string',
  )
  return createOrvexInstrument({ ...usual, changes: [...usual.changes, ...changes] })
}
