import { expect, it } from 'vitest'
import { veyraFamily } from '@/commands/families'
import { createProtocol } from '@/engine/protocol/protocol'
import { readHardIron, readPressureOffset } from '@/instruments/objects/read-outs'

it('asks for the wanted user settings only', async () => {
  const sent: unknown[] = []
  const answering = (reply: unknown) => ({
    protocol: createProtocol(veyraFamily),
    executeCommand: async ({ commandString }: { commandString: unknown }) => {
      sent.push(commandString)
      return reply
    },
  })
  expect(await readPressureOffset(answering({ pressureOffset: 9.5 }))).toBe(9.5)
  expect(await readPressureOffset(answering(undefined))).toBeUndefined()
  expect(await readHardIron(answering({ hardIronX: 1 }))).toEqual({ hardIronX: 1 })
  expect(sent).toEqual(['GETUSER,POFF', 'GETUSER,POFF', 'GETUSER,HX,HY,HZ'])
})
