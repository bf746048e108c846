import { readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import {
  chromium,
  installPackages,
  installPrograms,
  networks,
  pseudoTerminals,
  python,
  run,
  scipy,
  stop,
} from './setup.mjs'

if (process.platform !== 'linux') stop('The tests need Linux: they make serial ports and networks of their own.')
installPackages()
const hasPrograms = installPrograms([chromium, pseudoTerminals, python, networks])
// Without it the tests that need it are skipped, and say so; under CI they fail.
installPrograms([scipy])

const binaries = 'node_modules/.bin'
const resultFile = 'node_modules/.cache/test-results.json'
await rm(resultFile, { force: true })
const runTool = (name, ...args) => run(join(binaries, name), args)

const checks = {
  'programs for the tests': () => (hasPrograms ? 0 : 1),
  types: () => runTool('vue-tsc', '--noEmit'),
  lint: () => runTool('eslint', '.'),
  format: () => runTool('prettier', '--check', '--log-level', 'warn', '.'),
  build: () => run(process.execPath, ['scripts/build.mjs']),
  tests: () => runTool('vitest', 'run', '--reporter=default', '--reporter=json', `--outputFile.json=${resultFile}`),
}
const failedChecks = []
for (const [name, check] of Object.entries(checks)) {
  console.log(`\n== ${name}`)
  if (check() !== 0) failedChecks.push(name)
}

const results = await readFile(resultFile, 'utf8').then(JSON.parse, () => ({ numPassedTests: 0, numFailedTests: 0 }))
if (failedChecks.length > 0) console.log(`\nFailed: ${failedChecks.join(', ')}`)
// A check that fails counts as one, and so does a test run that breaks outside its tests.
const failedBeside = failedChecks.filter(name => name !== 'tests' || results.numFailedTests === 0).length
console.log(`${results.numPassedTests} passed, ${results.numFailedTests + failedBeside} failed`)
process.exit(failedChecks.length > 0 ? 1 : 0)
