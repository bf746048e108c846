import { spawn } from 'node:child_process'

/**
 * Keeps the system from suspending for as long as this process lives; the display may still sleep. A child holds the
 * system back and ends by itself when its input does, even if the host is killed.
 */
export function preventSuspension(platform = process.platform): void {
  const [program, ...args] = chooseCall(platform)
  const child = spawn(program, args, { stdio: ['pipe', 'ignore', 'ignore'], windowsHide: true })
  const report = () => console.log(`The system may suspend while the application runs: ${program} can't hold it back`)
  child.on('error', report)
  child.on('exit', code => code && report())
  child.stdin.on('error', () => {})
  child.unref()
}

// The number is ES_CONTINUOUS | ES_SYSTEM_REQUIRED; written in hex, PowerShell would read it as negative.
const powerShellScript = `
$ErrorActionPreference = 'Stop'
$declaration = '[DllImport("kernel32.dll")] public static extern uint SetThreadExecutionState(uint flags);'
$power = Add-Type -MemberDefinition $declaration -Name Power -Namespace Quorvane -PassThru
if ($power::SetThreadExecutionState(2147483649) -eq 0) { exit 1 }
[void][Console]::In.ReadToEnd()
`

function chooseCall(platform: NodeJS.Platform): string[] {
  if (platform === 'win32') return ['powershell.exe', '-NoProfile', '-Command', powerShellScript]
  if (platform === 'darwin') return ['caffeinate', '-i', 'cat']
  const why = '--why=Connected instruments need the application running'
  return ['systemd-inhibit', '--what=sleep', '--who=Quorvane', why, '--mode=block', 'cat']
}
