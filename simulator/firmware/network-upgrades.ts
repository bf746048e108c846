import type { Duplex } from 'node:stream'
import type { Instrument } from '../instrument/instrument'
import { answerUpgrade, type BoardUpgradeOptions } from './board-upgrade'
import { createNetworkBoard } from './network-board'
import { startUpdateServer } from './update-server'

/**
 * How upgrades over the network go; change it at any time:
 *
 *     simulator.upgrades.block = number => (number === 2 ? refuse('Flash error') : undefined)
 *     simulator.upgrades.rebootMs = Infinity
 */
export interface UpgradeOrders {
  /** The network board's answer to a block. */
  block: BoardUpgradeOptions['conduct']
  /** What becomes of its connections at the reboot; "ignored": it goes on with its old firmware. */
  reboot: 'closes' | 'ignored'
  /** How long it is away after an upgrade; Infinity: until `plug` is called. */
  rebootMs: number
}

interface Cable {
  pull(): Promise<void>
  plug(): Promise<void>
}

const untilRebootMs = 500

/** Joins the network board and the update server to an instrument, which reboots when they have installed an image. */
export function createNetworkUpgrades(instrument: Instrument, cable: Cable) {
  const orders: UpgradeOrders = { block: () => undefined, reboot: 'closes', rebootMs: 15_000 }
  let timer: NodeJS.Timeout | undefined

  function reboot(image: Buffer | undefined) {
    if (orders.reboot === 'ignored') return
    if (image) instrument.firmware?.install(image)
    clearTimeout(timer)
    timer = setTimeout(() => {
      void cable.pull()
      instrument.restart()
      if (orders.rebootMs !== Infinity) timer = setTimeout(comeBack, orders.rebootMs)
    }, untilRebootMs)
  }

  function comeBack() {
    cable.plug().catch(failure => console.error('No return from the reboot:', failure))
  }

  return {
    orders,
    attachBoard(socket: Duplex) {
      const answer = answerUpgrade({ conduct: block => orders.block(block), reset: reboot })
      socket.on('data', createNetworkBoard({ send: bytes => void socket.write(bytes), answer }).receive)
    },
    startServer: (port: number, address: string) => startUpdateServer(reboot, port, address),
    stop: () => clearTimeout(timer),
  }
}
