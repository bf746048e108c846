import { markRaw, ref, shallowRef, triggerRef, watch, type Ref } from 'vue'
import { isPrintable } from '@/base/bytes'
import type { Device } from '@/engine/link/device'
import { findPasswordPlaces, maskPasswords, maskPlaces } from '@/engine/masking'

interface CommandLogEntry {
  /** META: a note of the log itself; INPUT: from the instrument; OUTPUT: to it. */
  type: 'META' | 'INPUT' | 'OUTPUT'
  /** One line without its end. */
  value: string
  time: Date
}

export interface CommandLineSource {
  device: Pick<Device, 'getMainReadStream' | 'getEchoWriter'>
  /** Observable. */
  isConnected(): boolean
}

/** Everything that passes over the command channel, across all links of a run, but for passwords. */
export interface CommandLineLog {
  /** Not observable, for it grows by every line: watch `historySize`. */
  readonly history: CommandLogEntry[]
  /** Tells its watchers also when only the last line has grown. */
  readonly historySize: Ref<number>
  readonly isPaused: Ref<boolean>
  /**
   * What the instrument's login waits for. Whoever answers has to write masked, also the name: a user who is one line
   * out of step with the prompts gives the password for it.
   */
  readonly loginStep: Ref<'name' | 'password' | undefined>
  /** Until then it stays "Not connected". */
  follow(source: CommandLineSource): void
  clearHistory(): void
  copyHistoryToClipboard(): Promise<void>
  pause(): void
  resume(): void
}

const decoder = new TextDecoder()

type ByteReader = ReadableStreamDefaultReader<Uint8Array>

/** Makes the one log of the application. */
export function useCommandLineTool(): CommandLineLog {
  const history: CommandLogEntry[] = []
  const historySize = shallowRef(0)
  const isPaused = ref(false)
  const loginStep: CommandLineLog['loginStep'] = ref()
  let source: CommandLineSource | undefined
  let lastType: CommandLogEntry['type'] = 'META'
  /** The last line as it came, while its end is missing: a password may go on in the next chunk. */
  let openText: string | undefined
  /** A CR at the end of a chunk belongs to the line end if the next one begins with LF. */
  let heldBack = ''
  let isInBinary = false
  /** Of the reply that is awaited. */
  let passwordPlaces: number[] = []
  let input: ByteReader | undefined
  let echo: ByteReader | undefined

  function append(type: CommandLogEntry['type'], chunk: string): void {
    if (type !== lastType) endLine()
    lastType = type
    let text = heldBack + chunk
    heldBack = text.endsWith('\r') ? '\r' : ''
    if (heldBack) text = text.slice(0, -1)
    if (!text) return
    const time = new Date()
    const lines = text.split(/\r?\n/)
    const openLine = history.at(-1)
    if (openText !== undefined && openLine) {
      openText += lines.shift()
      openLine.value = hideSecrets(type, openText, lines.length > 0)
      openLine.time = time
    }
    for (const [index, line] of lines.entries()) {
      if (line) history.push({ type, value: hideSecrets(type, line, index < lines.length - 1), time })
    }
    if (text.endsWith('\n')) openText = undefined
    else openText = lines.at(-1) ?? openText
    followLogin(type, text)
    historySize.value = history.length
    triggerRef(historySize)
  }

  function followLogin(type: CommandLogEntry['type'], text: string): void {
    if (type === 'META') {
      loginStep.value = undefined
    } else if (type === 'OUTPUT') {
      // Not waiting for the next prompt: over a slow link the password is typed before that has come.
      if (text.endsWith('\n')) loginStep.value = loginStep.value === 'name' ? 'password' : undefined
    } else if (/username:[\s\0]*$/i.test(openText ?? text)) {
      loginStep.value = 'name'
    } else if (/password:[\s\0]*$/i.test(openText ?? text)) {
      loginStep.value = 'password'
    }
  }

  function hideSecrets(type: CommandLogEntry['type'], line: string, isWhole: boolean): string {
    const asked = type === 'OUTPUT' ? findPasswordPlaces(line) : []
    if (asked.length > 0) passwordPlaces = asked
    // An OK ends nothing here: it may still belong to the command before.
    const isReply = type === 'INPUT' && passwordPlaces.length > 0 && /^\s*"/.test(line)
    const shown = isReply ? maskPlaces(line, passwordPlaces) : line
    if (isReply && isWhole) passwordPlaces = []
    return maskPasswords(shown)
  }

  const note = (text: string) => append('META', `${text}\r\n`)

  function endLine(): void {
    openText = undefined
    heldBack = ''
  }

  function followLink(): void {
    if (!source?.isConnected()) return note('Log not connected')
    if (input) return
    note('Log connected')
    passwordPlaces = []
    isPaused.value = false
    try {
      const { device } = source
      ;[input, echo] = [device.getMainReadStream(), device.getEchoWriter()].map(copy => copy.readStream.getReader())
    } catch (failure) {
      console.error('The command log can not follow the link:', failure)
      return
    }
    void pump(input, readInput, 'done with reader').then(ended => {
      // A pause has dropped it already.
      if (input !== ended) return
      input = undefined
      note('Log disconnected')
    })
    void pump(echo, readEcho, 'done with writer').then(ended => {
      if (echo === ended) echo = undefined
    })
  }

  function readInput(bytes: Uint8Array): void {
    if (bytes.every(isPrintable)) {
      isInBinary = false
      append('INPUT', decoder.decode(bytes))
    } else if (!isInBinary) {
      append('INPUT', '<binary data>\r\n')
      isInBinary = true
    }
  }

  function readEcho(bytes: Uint8Array): void {
    append('OUTPUT', decoder.decode(bytes))
    isInBinary = false
  }

  note('Not connected')

  return markRaw({
    history,
    historySize,
    isPaused,
    loginStep,
    follow(given) {
      source = given
      // At once: the first exchange begins right after the link is there.
      watch(source.isConnected, followLink, { flush: 'sync', immediate: source.isConnected() })
    },
    clearHistory() {
      history.length = 0
      historySize.value = 0
      endLine()
    },
    async copyHistoryToClipboard() {
      const lines = history.map(({ type, value }) => (type === 'INPUT' ? ` ${value}` : value))
      try {
        await navigator.clipboard.writeText(lines.join('\n'))
      } catch (failure) {
        console.error('Could not copy the command log:', failure)
      }
    },
    pause() {
      isPaused.value = true
      note('Log paused')
      const readers = [input, echo]
      input = undefined
      echo = undefined
      for (const reader of readers) reader?.cancel('paused').catch(() => undefined)
    },
    resume() {
      if (!isPaused.value) return
      isPaused.value = false
      note('Log resumed')
      followLink()
    },
  })
}

/** Hands every chunk over until the stream ends, and gives the reader back. */
async function pump(reader: ByteReader, handle: (bytes: Uint8Array) => void, reason: string): Promise<ByteReader> {
  try {
    for (let chunk = await reader.read(); !chunk.done; chunk = await reader.read()) handle(chunk.value)
  } catch (failure) {
    console.error('The command log stopped reading:', failure)
  }
  await reader.cancel(reason).catch(() => undefined)
  return reader
}
