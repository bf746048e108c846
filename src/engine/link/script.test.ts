/*
 * Checks that comments and empty lines vanish from a script and that characters outside printable
 * ASCII are spelled out.
 */
import { expect, test } from 'vitest'
import { showScriptLines } from './script'

// In the first case a lone CR ends a comment too.
test.each([
  ['a comment ends with its line', 'ID // who\r\r\n//\rFORMAT // "\n/* START\rSTART */', ['ID', 'FORMAT']],
  ['a comment inside a word, far below', `ID${'\r\n \t'.repeat(400)}FOR/* \n */MAT`, ['ID', 'FORMAT']],
  [
    'characters that can hide others',
    'ID\0\u202e\u3000\x7f😀,STR="é"',
    ['ID\\u{0}\\u{202e}\\u{3000}\\u{7f}\\u{1f600},STR="\\u{e9}"'],
  ],
])('shows what is sent: %s', (_, script, lines) => expect(showScriptLines(script)).toEqual(lines))
