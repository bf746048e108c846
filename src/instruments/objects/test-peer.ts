import { settings } from '@/base/settings'
import { createDevice, type Device } from '@/engine/link/device'
import { connectPeer, type TestConnection } from '@/engine/link/test-channel'
import type { Peer } from '../../../simulator/peer/peer'
import { error, unwrapNmea } from '../../../simulator/peer/replies'

/** For tests: what a scripted instrument answers. Commands without an answer of their own are refused. */
export type Answers = Record<string, string | ((command: string) => string)>

export interface TestLink {
  device: Device
  peer: Peer
  /** Changes with immediate effect. */
  answers: Answers
  /** The commands received since the last call, out of their sentences. */
  takeCommands(): string[]
  /** As `takeCommands`, as they came. */
  takeRaw(): string[]
  close(): Promise<void>
}

const tesselCommands = ['II', 'GP', 'GH', 'RC', 'GC', 'BV', 'MC', 'SR', 'SD', 'ST', 'CO', 'RM', 'ID']

/** A device on a link to a scripted instrument, by keyword of the command. */
export async function linkTo(
  answers: Answers,
  { type = 'UART', tessel = false, isStarted = true } = {},
): Promise<TestLink> {
  const breaks = { '@@@@@@': 6, [settings.breakString]: 6 }
  const binary = Object.fromEntries(tesselCommands.map(command => [command, command.length]))
  const line: TestConnection = await connectPeer({
    answer(command) {
      const [keyword] = command.split(',', 1)
      const answer = answers[keyword] ?? error()
      return typeof answer === 'string' ? answer : answer(command)
    },
    unterminated: tessel ? { ...breaks, SC: 8, ...binary } : breaks,
  })
  const device = createDevice()
  const { commandConnection, disconnectAll } = line.connection
  await device.setConnection(type === 'UART' ? { type, commandConnection, disconnectAll } : line.connection)
  if (isStarted) device.start()

  let taken = 0
  const takeRaw = () => line.peer.received.slice(taken, (taken = line.peer.received.length))
  return {
    device,
    peer: line.peer,
    answers,
    takeRaw,
    takeCommands: () => takeRaw().map(command => unwrapNmea(command) ?? command),
    async close() {
      await device.disconnect()
      await line.close()
    },
  }
}
