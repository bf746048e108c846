import { readFileSync } from 'node:fs'
import { expect, it } from 'vitest'
import { filterReleaseLog } from './filter-release-log'

it.each([
  ['### New\n\n### Improved\n\n- a\n', '### Improved\n\n- a\n'],
  ['### New\n\n### Improved\n\n### Fixed\n\n### Internal\n\n## Version 1\n', '## Version 1\n'],
  ['- a\n\n### Internal\n\n- b\n### Internal\n- c\n\n## Version 1\n', '- a\n\n## Version 1\n'],
  ['### Known faults\n\n### Internal\n\n- last\n', '### Known faults\n\n### Internal\n\n- last\n'],
])('filters %j', (text, expected) => {
  expect(filterReleaseLog(text)).toBe(expected)
})

it('has news of the running version on top, and shows no internal notes', () => {
  const { version } = JSON.parse(readFileSync('package.json', 'utf8'))
  const shown = filterReleaseLog(readFileSync('public/RELEASELOG.md', 'utf8'))
  expect(shown.split('\n')[0]).toBe(`## Version ${version}`)
  expect(shown).not.toContain('### Internal')
})
