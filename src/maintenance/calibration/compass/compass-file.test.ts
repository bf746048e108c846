import { expect, it } from 'vitest'
import { pointOf } from '../fit/compass-sample'
import { magnetometerOf } from '../fit/magnetometers'
import { loadSamples } from './compass-file'

const load = (name: string, text: string, levels = false) =>
  loadSamples(new File([text], name), magnetometerOf('ondrel2'), levels)

it.each(['a.compass', 'a.txt'])('takes a saved list as it is (%s)', async name => {
  const sample = { calHx: 1, calHy: null, calHz: 3, pitch: 30, roll: 0 }
  const { samples } = await load(name, JSON.stringify([sample, sample]), true)
  expect(samples.map(pointOf)).toEqual(Array(2).fill({ x: 1, y: 0, z: 3 }))
})

it.each(['{}', '[1]', '[null]', '[{', '[{"calHx":{}}]'])('refuses the .compass file %s', async text => {
  await expect(load('a.compass', text)).rejects.toThrow()
})

it('reads any other file as a table, filtered and then levelled', async () => {
  const table = '% remark\r\n\r\n 1\t600 20 30 45 90 0 1 2 3 4 5 6 5 99\r\n2 601 20 30 0 0 0\r\n3 100 20 30 x\r\n'
  const { samples, axisRange } = await load('a.COMPASS', table)
  expect(samples).toEqual([
    expect.objectContaining({ calHx: 600, heading: 45, acclX: 1, acclg: 4, rtcTemp: 6, orientation: 5 }),
    { calHx: 100, calHy: 20, calHz: 30, heading: NaN },
  ])
  expect(axisRange).toBe(3000)
  expect(pointOf((await load('a.txt', table, true)).samples[0])).toEqual({ x: expect.closeTo(30), y: 20, z: -600 })
})
