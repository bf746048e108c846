/*
 * Runs the configurator in a client network namespace against two simulated instruments, each in a
 * namespace of its own behind a separate veth link. The setup builds namespaces and links, starts
 * a simulator for each instrument and waits for its first output. The test then runs the client
 * script as a process of its own and compares the JSON it prints, and after that the commands that
 * each simulator has logged into `received`. The teardown kills the simulators and deletes the
 * namespaces.
 */
import { execFile, execFileSync, spawn, type ChildProcess } from 'node:child_process'
import { fileURLToPath } from 'node:url'
import { promisify } from 'node:util'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { canMakeNetworks } from '../../../simulator/discovery'

/**
 * The process id keeps the namespaces of simultaneous test runs apart.
 */
const name = `qv${process.pid}`
const ip = (command: string) => execFileSync('ip', command.split(' '), { stdio: 'pipe' })
const client = `${name}c`
/**
 * The first ident is above 0x7fffffff, so any step that took it for a signed number would show up
 * as a negative ident.
 */
const instruments = [
  { space: `${name}a`, link: 'veth-a', address: '10.77.1.2', ident: 0x90000001 },
  { space: `${name}b`, link: 'veth-b', address: '10.77.2.2', ident: 5 },
]

const instrumentScript = '../../../simulator/discovery-trial.ts'
/**
 * Arguments for `ip` that run this same Node.js binary inside a namespace. The script is found
 * relative to this test, whatever the working directory is.
 */
const runIn = (space: string, file: string, ...args: string[]) => [
  ...['netns', 'exec', space, process.execPath, '--import', 'tsx'],
  ...[fileURLToPath(new URL(file, import.meta.url)), ...args],
]

// The port can't be shared, so everybody needs a network of their own.
const hasNetworks = canMakeNetworks()
const title = hasNetworks
  ? 'discovery over two networks'
  : 'discovery over two networks (skipped: no networks can be made here)'

describe.runIf(hasNetworks)(title, () => {
  const models: ChildProcess[] = []
  const received: string[][] = [[], []]

  beforeAll(async () => {
    ip(`netns add ${client}`)
    ip(`-n ${client} link set lo up`)
    for (const { space, link, address } of instruments) {
      ip(`netns add ${space}`)
      ip(`-n ${client} link add ${link} type veth peer name ${link} netns ${space}`)
      ip(`-n ${client} address add ${address.replace(/2$/, '1')}/24 dev ${link}`)
      ip(`-n ${space} address add ${address}/24 dev ${link}`)
      ip(`-n ${client} link set ${link} up`)
      ip(`-n ${space} link set ${link} up`)
    }
    await Promise.all(
      instruments.map(({ space, address, ident }, index) => {
        const model = spawn('ip', runIn(space, instrumentScript, address, String(ident)), {
          stdio: ['ignore', 'pipe', 'inherit'],
        })
        models.push(model)
        // Completes on the first output, so the client can't start before both simulators have
        // spoken. The listener stays on and goes on collecting; resolving again has no effect.
        return new Promise<void>(resolve => {
          model.stdout!.on('data', (text: Buffer) => {
            received[index].push(...text.toString().trim().split('\n'))
            resolve()
          })
        })
      }),
    )
  })

  afterAll(() => {
    models.forEach(model => model.kill())
    for (const space of [client, ...instruments.map(instrument => instrument.space)]) ip(`netns del ${space}`)
  })

  it('finds and configures instruments on every interface, asking each of them once', async () => {
    const { stdout } = await promisify(execFile)('ip', runIn(client, 'test-client.ts'), { timeout: 100_000 })
    expect(JSON.parse(stdout)).toEqual({
      idents: [0x90000001, 5],
      serialNumbers: [`SN${0x90000001}`, 'SN5'],
      addresses: [0x90000001, 5],
      accepted: true,
      disposals: [true, false],
      stopped: true,
      failures: {
        refused: 'Received SetError for target',
        second: expect.stringContaining('EADDRINUSE'),
        timeout: 'timeout in getting IP config from ident 77',
        pending: 'Does not have an UDP bind',
        afterDispose: 'Does not have an UDP bind',
      },
    })
    // One search, a question to each of the two instruments at once, two settings: all go to both networks, once.
    for (const commands of received)
      await expect.poll(() => commands.slice(0, 6)).toEqual(['ready', '1', '3', '3', '5', '5'])
  })
})
