/*
 * Sends command sequences to simulated instruments whose last command must fail: the ones before
 * it are answered OK, and the error query then gives the reason.
 */
import { expect, test } from 'vitest'
import { findModel } from '../models'
import { createOrvexInstrument } from './orvex'

// In the fourth row 200 cells of 0.05 m after 0.2 m of blanking end at 10.2 m, past the 8 m.
test.each([
  ['ondrel2', ['SETAVG,NC=2.5'], 'Not a whole number'],
  ['ondrel2', ['SETAVG,AI=300', 'SETPLAN,MIAVG=1', 'SAVE,CONFIG'], 'The average is longer'],
  ['ondrel2', ['SETAVG,NC=128,CS=4', 'SAVE,INST', 'DEPLOY'], 'beyond 30 m'],
  ['ondrel2', ['SETBURST,HR=1', 'SETBURSTHR,NC=200', 'SAVE,CONFIG', 'SETPLAN,BURST=1', 'SAVE,CONFIG'], 'beyond 8 m'],
  ['welm2', ['SETPLAN,BURST=1,MIBURST=1000', 'SAVE,CONFIG'], 'The burst is longer'],
  ['pellix2', ['SETBURST,MI=10', 'SAVE,CONFIG'], 'The burst is longer'],
])('a %s refuses the last of %j', (family, commands, reason) => {
  const instrument = createOrvexInstrument(findModel(family))
  const replies = commands.map(command => instrument.answer(command, false)?.trim())
  expect(replies).toEqual([...commands.slice(1).map(() => 'OK'), 'ERROR'])
  expect(instrument.answer('GETERRORSTR', false)).toContain(reason)
})
