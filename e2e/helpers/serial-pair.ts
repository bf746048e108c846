import { spawn } from 'node:child_process'
import { mkdtemp, rm, stat } from 'node:fs/promises'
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
  const socat = spawn('socat', ['-b65536', ...[port, instrument].map(link => `pty,raw,echo=0,link=${link}`)])
  // A failed test may never come to pull.
  process.once('exit', () => socat.kill())
  const ended = new Promise<void>((resolve, reject) => {
    socat.once('exit', () => resolve())
    socat.once('error', reject)
  })
  const exists = (path: string) => stat(path).then(() => true, () => false) // prettier-ignore
  while (!(await exists(port)) || !(await exists(instrument))) {
    await Promise.race([new Promise(resolve => setTimeout(resolve, 10)), ended])
    if (socat.exitCode !== null) throw new Error('socat ended early')
  }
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
