/*
 * Checks axis labels, powers of ten and header documentation against fixed expectations. The first
 * two call plain functions with values from a table. The last builds whole record headers from a
 * test frame and compares the documented names with what the header yields.
 */
import { expect, test } from 'vitest'
import { coordinateSystemLabelsFor } from './axis-labels'
import { OrvexRecordHeader } from './record-header'
import { powerOfTen } from './scales'
import { frame } from '@/records/kit/test-frame'

test.each([
  [22, 'ENU', 3, ['East', 'North', 'Up']],
  [21, 'Unknown', 2, ['Unknown1', 'Unknown2']],
  [193, 'NED', 3, ['North', 'East', 'Down']],
  [193, 'BEAM', 3, ['Unknown1', 'Unknown2', 'Unknown3']],
  [30, 'ENU', 0, ['CentralBeam']],
  [23, 'ENU', 4, ['Unknown1', 'Unknown2', 'Unknown3', 'Unknown4']],
  [200, 'XYZ', undefined, ['X', 'Y', 'Z', 'Z2']],
])('axis labels of id %i in %s with %s beams', (id, system, beams, expected) => {
  expect(coordinateSystemLabelsFor(id, system, beams)).toEqual(expected)
})

test('powers of ten are exact', () => {
  expect([-5, -4, -3, 0, 2].map(powerOfTen)).toEqual([1e-5, 1e-4, 1e-3, 1, 100])
  // `toBe` compares without tolerance, so a product one bit off 0.12345 fails.
  expect(12345 * powerOfTen(-5)).toBe(0.12345)
})

test('the header documentation names each header field, in either form of the header', () => {
  // Comparing arrays fixes the order of the names as well as their presence.
  expect(Object.keys(OrvexRecordHeader.exportConfig)).toEqual('syncByte headerSize id family dataSize dataChecksum headerChecksum'.split(' '))
  for (const headerSize of [10, 12] as const) {
    const header = new OrvexRecordHeader(frame(0x15, [1], headerSize))
    expect(header.toObject()).toMatchObject({
      syncByte: 0xa5,
      headerSize,
      id: 0x15,
      family: 0x30,
      dataSize: 1,
      dataChecksum: header.dataCheckSumCalculated,
      headerChecksum: header.headerCheckSumCalculated,
    })
  }
})
