/*
 * Guards the merged code table against two names sharing one number.
 */
import { expect, it } from 'vitest'
import { LogMap } from '@/instruments/logging/log-codes'

it('gives every name a number of its own', () => {
  const codes = Object.values(LogMap)
  expect(new Set(codes).size).toBe(codes.length)
})
