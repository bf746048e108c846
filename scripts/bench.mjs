/*
 * Runs each TypeScript benchmark in a process of its own; one failure makes the exit code 1 but
 * doesn't stop the rest.
 */
import { readdirSync } from 'node:fs'
import { installPackages, run } from './setup.mjs'

installPackages()
let hasFailed = false
for (const file of readdirSync(new URL('../bench', import.meta.url)).filter(name => name.endsWith('.ts'))) {
  console.log(`\n== ${file}`)
  hasFailed = run(process.execPath, ['node_modules/tsx/dist/cli.mjs', `bench/${file}`]) !== 0 || hasFailed
}
process.exit(hasFailed ? 1 : 0)
