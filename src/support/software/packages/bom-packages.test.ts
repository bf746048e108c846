import { expect, it } from 'vitest'
import { listBomPackages } from './bom-packages'

it('lists each outside package and version once', () => {
  const components = [
    { group: '@sea', name: 'tide', version: '1', author: 'first' },
    { name: '@sea/tide', version: '1', author: 'second' },
    { name: '@sea/tide' },
    { group: '@sea' },
    { group: '@types', name: 'tide' },
    { name: '@tavrel/tide' },
  ]
  expect(listBomPackages({ components })).toMatchObject([
    { name: '@sea/tide', version: '1', author: 'first', license: '', websiteUrl: '' },
    { name: '@sea/tide', version: '' },
  ])
  expect(listBomPackages({})).toEqual([])
})

it('joins the licences and takes the first web site', () => {
  const licenses = [{ license: { id: 'MIT', name: 'M' } }, {}, { license: { name: 'Own' } }, { expression: 'A OR B' }]
  const externalReferences = [
    { type: 'vcs', url: 'https://example.org/code' },
    { type: 'website', url: 'git+https://example.org/tide.git' },
    { type: 'website', url: 'https://example.org/other' },
  ]
  expect(listBomPackages({ components: [{ name: 'tide', licenses, externalReferences }] })).toMatchObject([
    { license: 'MIT, Own, A OR B', websiteUrl: 'https://example.org/tide' },
  ])
})
