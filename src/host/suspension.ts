import { spawn } from 'node:child_process'

/**
 * Keeps the system from suspending for as long as this process lives; the display may still sleep. The child holds the
 * system's inhibitor lock and ends by itself when its input does, even if the host is killed.
 */
export function preventSuspension(): void {
  if (process.platform !== 'linux') return
  const why = '--why=Connected instruments need the application running'
  const child = spawn('systemd-inhibit', ['--what=sleep', '--who=Quorvane', why, '--mode=block', 'cat'], {
    stdio: ['pipe', 'ignore', 'ignore'],
  })
  const report = () => console.log('The system may suspend while the application runs: no login service holds it back')
  child.on('error', report)
  child.on('exit', code => code && report())
  child.stdin.on('error', () => {})
  child.unref()
}
