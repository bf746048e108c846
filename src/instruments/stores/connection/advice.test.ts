// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it } from 'vitest'
import { useAppStore } from '../app-store'
import { explainIdentificationFailure, explainNetworkFailure, explainSerialFailure } from './advice'

// The advice reads the locale from the app store, so a Pinia must be active. A new one for each
// test keeps the German locale of the last test out of the others.
beforeEach(() => void setActivePinia(createPinia()))

const unknownId = (id: string) => new Error(`No matching instrument types found for id: ${id}`)

// Each row wraps its call in a function, because the table is built before `beforeEach` has
// activated a Pinia. The rows ending in `$` also check that nothing follows: 'Toaster 2' is all
// printable, so no hint is added, while the id with \xff counts as a disturbed reply.
it.each([
  [() => explainNetworkFailure(new Error('connect ECONNREFUSED 10.0.0.7:9002'), 'buoy'), /buoy refuses .* port 9002/],
  [() => explainNetworkFailure(new Error('connect ECONNREFUSED 10.0.0.7:9000'), 'buoy'), /Pellix 2 must be chosen/],
  [() => explainNetworkFailure(new Error('connect ECONNREFUSED 10.0.0.7:9001'), 'buoy'), /connected to it\.$/],
  [() => explainNetworkFailure(new Error('buoy:9002 closed the connection'), 'buoy'), /refuses .* port 9002.*to it\.$/],
  [() => explainNetworkFailure(new Error('getaddrinfo ENOTFOUND bouy'), 'bouy'), /device\. The name bouy is not known/],
  [() => explainNetworkFailure(new Error('getaddrinfo ENOTFOUND bouy'), 'bouy', 'pellix2'), /choose it from the list/],
  [() => explainSerialFailure(new Error('Error: Permission denied, cannot open /dev/ttyUSB0')), /"dialout"/],
  [() => explainSerialFailure(new Error('Failed to open serial port')), /Another program may/],
  [() => explainSerialFailure(new Error('Error: No such file or directory, cannot open /dev/x')), /The port is gone/],
  [() => explainIdentificationFailure(new Error('Error: Timed out in 4000 ms.')), /^Error: Timed.* ms\. The instr/],
  [() => explainIdentificationFailure(new Error('Invalid NMEA parameter')), /The reply was disturbed/],
  [() => explainIdentificationFailure(unknownId('\xff\x00\xfe"Ondrel Profiler')), /Profiler\. The reply was disturbed/],
  [() => explainIdentificationFailure(unknownId('Toaster 2')), /id: Toaster 2$/],
])('says what to do: %#', (explain, expected) => {
  // In the timeout row, the doubled 'Error: ' shrinks to one and the final dot is not repeated
  // before the advice.
  expect(explain()).toMatch(expected)
})

it('says it in the language of the user', () => {
  // Takes effect at once, since the locale is read anew for each sentence.
  useAppStore().locale = 'de'
  // The user name makes the difference here: with it, a missing id is explained as a failed login,
  // without it as a missing type.
  expect(explainIdentificationFailure(new Error('Id not specified'), 'tavrel')).toBe(
    'Error: Id not specified. Keine Antwort nach der Anmeldung als tavrel. Tragen Sie das Konto des Geräts unter „network“ in src/base/settings.ts ein.',
  )
})
