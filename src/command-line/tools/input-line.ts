import { listScriptLines } from '@/engine/link/script'
import { wrapSentence } from '@/engine/protocol/command-assembly'
import type { Instrument } from '@/instruments/objects/class-lookup'

/** The key of the message that tells what the input line can do now. */
export function chooseLabel(instrument: Instrument | undefined, isLinkOpen: boolean): string {
  if (!instrument) return isLinkOpen ? 'commandLineConnection' : 'noConnection'
  if (instrument.isVirtual) return 'instrumentIsVirtual'
  if (!instrument.isConnected.value) return 'connectionLost'
  if (['deployed', 'streaming'].includes(instrument.readiness.value)) return 'instrumentStarted'
  return instrument.family === 'TESSEL' ? 'tesselCommand' : 'executeCommand'
}

/** A typed line as a sentence. Its comments go first: taken out afterwards, they would take the checksum with them. */
export function wrapTypedLine(text: string): string {
  if (text.trim() === '') return wrapSentence('')
  const [line] = listScriptLines(text)
  return line === undefined || line.startsWith('$PQVL') ? text : wrapSentence(line)
}
