/** Uses the configurator on the instruments of the discovery's test and prints what came out, as JSON. */
import { mock } from 'node:test'
import { createUdpConfigurator } from '@/host/discovery/configurator'
import type { DiscoveredInstrument } from '@/host/protocol'

/**
 * The test parses standard output as a single JSON text, so the configurator's own logging is
 * silenced and only `print` still writes.
 */
const print = console.log
console.log = console.debug = console.error = () => {}
/**
 * Handles the rejection from the moment it is called, so a promise can fail before it is awaited
 * without ending the process as unhandled.
 */
const failureOf = (promise: Promise<unknown>) =>
  promise.then(
    () => 'no failure',
    (error: Error) => error.message,
  )

const configurator = await createUdpConfigurator()
const found: DiscoveredInstrument[] = []
await new Promise<void>(resolve => {
  // `push` returns the new length, so the wait ends with the second reply.
  configurator.startDiscovery(instrument => found.push(instrument) === 2 && resolve())
})
/**
 * Without a comparer numbers sort as text: 2415919105 comes before 5, so `idents[0]` is the ident
 * 0x90000001.
 */
const idents = found.map(({ ident }) => ident).sort()
const config = { version: 1, netMask: 0, gateway: 0, server: 0, speed: 0, duplex: 0, hostname: '', dhcp: false }

const addresses = await Promise.all(idents.map(async ident => (await configurator.getIpconfig(ident)).address))
const accepted = await configurator.setIpconfig(idents[0], { ...config, address: 1 })
const refused = await failureOf(configurator.setIpconfig(idents[0], { ...config, address: 0 }))
const second = await failureOf(createUdpConfigurator())

// Switched on only now, as the requests above need real time.
mock.timers.enable({ apis: ['setTimeout'] })
const late = failureOf(configurator.getIpconfig(77))
// The request's timer already exists, because `getIpconfig` runs that far before it first waits.
mock.timers.tick(5000)
const timeout = await late

/**
 * The mocked clock stands still from here, so only `dispose` can end this request.
 */
const pending = failureOf(configurator.getIpconfig(77))
const disposals = [await configurator.dispose(), await configurator.dispose()]
const afterDispose = await failureOf(configurator.getIpconfig(1))
// The port is free at once. No timer is left, or this process would not end by itself.
await (await createUdpConfigurator()).dispose()

const serialNumbers = found.map(({ instrument }) => instrument.serialNo).sort()
const failures = { refused, second, timeout, pending: await pending, afterDispose }
print(
  JSON.stringify({
    idents,
    serialNumbers,
    addresses,
    accepted,
    disposals,
    stopped: configurator.stopDiscovery(),
    failures,
  }),
)
