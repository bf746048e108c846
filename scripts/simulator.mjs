/*
 * Gets the packages and programs that the given options need, then starts the simulator through
 * tsx, imported late because the installation brings it.
 */
import { installPackages, installPrograms, networks, python } from './setup.mjs'

installPackages()
const isGiven = option => process.argv.includes(option)
const programs = ['--network', '--list', '--help'].some(isGiven) ? [] : [python]
if (isGiven('--discoverable')) programs.push(networks)
if (process.platform === 'linux' && !installPrograms(programs)) process.exit(1)

const { register } = await import('tsx/esm/api')
register()
await import('../simulator/main.ts')
