import { execFileSync, spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { fileURLToPath } from 'node:url'

interface DiscoveryIdentity {
  /** Where the instrument says that it is. */
  address: string
  instrumentType: string
  name: string
  serialNumber: number
}

/** The addresses of the simulated network: this computer's end, and the one where discovery is answered. */
const here = '169.254.81.1'
const there = '169.254.81.2'

/** Whether this computer lets us make networks of our own: the system asks for root, and many containers refuse it too. */
export function canMakeNetworks(): boolean {
  const space = `quorvane-probe-${process.pid}`
  const ip = (...args: string[]) => spawnSync('ip', args, { stdio: 'ignore' }).status === 0
  const canMake = ip('netns', 'add', space) && ip('-n', space, 'link', 'set', 'lo', 'up')
  ip('netns', 'delete', space)
  return canMake
}

/**
 * Answers discovery from a network of its own, which takes root's rights. The instrument itself stays on this computer;
 * a link-local address of its is made here.
 */
export async function answerDiscovery(identity: DiscoveryIdentity): Promise<{ close(): Promise<void> }> {
  const ip = (command: string) => execFileSync('ip', command.split(' '), { stdio: ['ignore', 'ignore', 'pipe'] })
  const space = `quorvane-${process.pid}`
  ip(`netns add ${space}`)
  try {
    ip(`link add quorvane0 type veth peer name eth0 netns ${space}`)
    ip(`address add ${here}/16 dev quorvane0`)
    const isLinkLocal = identity.address.startsWith('169.254.') && identity.address !== here
    if (isLinkLocal) ip(`address add ${identity.address}/16 dev quorvane0`)
    ip('link set quorvane0 up')
    ip(`-n ${space} address add ${there}/16 dev eth0`)
    ip(`-n ${space} link set eth0 up`)
    const script = fileURLToPath(new URL('discovery-responder.mjs', import.meta.url))
    const command = ['netns', 'exec', space, process.execPath, script, there, writeIdentity(identity).toString('hex')]
    const responder = spawn('ip', command, { stdio: ['pipe', 'pipe', 'inherit'] })
    const ended = once(responder, 'close')
    await Promise.race([
      once(responder.stdout, 'data'),
      ended.then(() => Promise.reject(new Error('Discovery cannot be answered'))),
    ])
    return {
      async close() {
        responder.stdin.end()
        await ended
        // The link goes with the namespace.
        ip(`netns delete ${space}`)
      },
    }
  } catch (failure) {
    ip(`netns delete ${space}`)
    throw failure
  }
}

/** The newest form of the identity, with the fields of the instrument and of its measuring board. */
function writeIdentity({ address, instrumentType, name, serialNumber }: DiscoveryIdentity): Buffer {
  const data = Buffer.alloc(410)
  data.set([4, 0])
  data.writeUInt16LE(data.length, 2)
  data.set(address.split('.').map(Number), 4)
  data.set([0x02, 0x51, 0x56, 0, 0, 1], 8)
  data.write(instrumentType, 16)
  data.write('1.2.3', 80)
  data.write(String(serialNumber), 144)
  data.write(`${instrumentType}-${serialNumber}`, 176)
  data.writeUInt32LE(0x0000ffff, 240)
  data.write('10005', 244)
  data.writeUInt16LE(9, 258)
  data.write('315', 260)
  data.write(String(serialNumber), 276)
  data.write(`"${name}"`, 340)
  data.writeUInt16LE(1000, 404)
  data.writeUInt16LE(255, 406)
  data.writeUInt16LE(3, 408)
  return data
}
