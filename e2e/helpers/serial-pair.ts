import { spawn } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

export interface SerialPair {
  /** What the application opens. */
  port: string
  /** The other end, where the instrument is. */
  instrument: string
  /** Takes both ends away, as pulling the adapter does. */
  pull(): Promise<void>
}

/** Two pseudo-terminals joined back to back. */
export async function createSerialPair(): Promise<SerialPair> {
  const folder = await mkdtemp(join(tmpdir(), 'serial-'))
  const [port, instrument] = [join(folder, 'port'), join(folder, 'instrument')]
  const socat = spawn('socat', [
    '-d',
    '-d',
    '-b65536',
    ...[port, instrument].map(link => `pty,raw,echo=0,link=${link}`),
  ])
  // A failed test may never come to pull.
  process.once('exit', () => socat.kill())
  const ended = new Promise<void>((resolve, reject) => {
    socat.once('exit', () => resolve())
    socat.once('error', reject)
  })
  // Its links appear before the terminals are raw: what is sent that early would be echoed and changed.
  let notices = ''
  const ready = new Promise<void>(resolve => {
    socat.stderr.on('data', text => (notices += text).includes('starting data transfer loop') && resolve())
  })
  await Promise.race([ready, ended])
  if (socat.exitCode !== null) throw new Error(`socat ended early: ${notices}`)
  return {
    port,
    instrument,
    async pull() {
      socat.kill()
      await ended
      await rm(folder, { recursive: true, force: true })
    },
  }
}
