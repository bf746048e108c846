import { expect, test } from 'vitest'
import { groupRecorderFiles, hideAveragedRaw, listDownloadItems } from './recorder-files'
import { listed } from './test-recorder'

const names = (rows: { fullFilename: string }[]) => rows.map(row => row.fullFilename)
const dataset = ['DEP01.odl', 'DEP01_avgd.odl', 'DEP01.cfg', 'DEP01_sys.log'].map((name, index) => ({
  ...listed(name, 10 ** index),
  modified: new Date([5, 9, 7, 1][index]),
}))

test('a dataset is all files of one stem, if a recording is among them', () => {
  const strays = ['DEP02_avgd.odl', 'DEP02.cfg', 'abc', `${'x'.repeat(37)}.odl`, 'DEP01.ODL', '.odl']
  const [first, ...others] = groupRecorderFiles(
    [dataset[0], listed('S1.orvex'), ...strays.map(name => listed(name)), ...dataset.slice(1)],
    'odl',
  )
  expect(first).toEqual({
    fullFilename: 'DEP01',
    files: dataset,
    extensions: ['odl', 'avgd.odl', 'cfg', 'Unknown'],
    modified: new Date(9),
    size: 1111,
    numberOfFiles: 4,
  })
  expect(others).toMatchObject([{ fullFilename: 'S1', extensions: ['odl'], size: undefined, modified: undefined }])
})

test('a raw file is hidden only by averages with its own extension', () => {
  const files = ['A.odl', 'A.prf', 'A_avgd.odl', 'B.odl'].map(name => listed(name))
  expect(names(hideAveragedRaw(files))).toEqual(['A.prf', 'A_avgd.odl', 'B.odl'])
})

test('a dataset without its raw data is fetched with the size of the rest', () => {
  const groups = groupRecorderFiles(dataset, 'odl')
  expect(listDownloadItems(groups, false)).toMatchObject([{ files: dataset.slice(1), size: 1110 }])
  expect(listDownloadItems(groups, true)).toMatchObject([{ files: dataset, size: 1111 }])
})
