import { pad } from '@/base/bytes'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'

const longestFileName = 32
const charactersPerLine = 140

interface NamedInstrument {
  id: string
  type: string
  serialNumber: number
}

/** The file that the instrument records into: A001234006_data.odl is the sixth of instrument 1234. */
export function makePlanFileName(instrument: NamedInstrument, fileCount: number, planName: string): string {
  const serialNumber = pad(instrument.serialNumber, 6)
  const count = String((fileCount + 1) % 1000).padStart(3, '0')
  return `A${serialNumber}${count}_${planName}${dataFileExtension(instrument)}`
}

/** Fails for a name that the upload would fail for, and sends nothing. The dictionary allows fewer characters than we. */
export function checkDeployFileName(planFileName: string, { protocol }: Pick<OrvexInstrument, 'protocol'>): void {
  protocol.addLine({ saveToFile: makeDeployFileName(planFileName), data: 'AA==' })
}

/** Copies a deployment file into the recorder, as lines of Base64. What was written before a failure stays there. */
export async function uploadDeployFile(
  planFileName: string,
  text: string,
  instrument: Pick<OrvexInstrument, 'executeCommand'> & Partial<Pick<OrvexInstrument, 'protocol'>>,
): Promise<void> {
  if (!instrument.protocol) throw new Error('Protocol is undefined')
  const saveToFile = makeDeployFileName(planFileName)
  const encoded = btoa(Array.from(new TextEncoder().encode(text), byte => String.fromCharCode(byte)).join(''))
  for (let start = 0; start < encoded.length; start += charactersPerLine) {
    const data = encoded.slice(start, start + charactersPerLine)
    await instrument.executeCommand(instrument.protocol.addLine({ saveToFile, data }))
  }
}

/** The name of the deployment file beside the recording. */
function makeDeployFileName(planFileName: string): string {
  const name = planFileName.replace(/\.[^.]*$/, '.deploy')
  if (name.length > longestFileName) throw new Error('File name is too long')
  return name
}

function dataFileExtension({ id, type }: NamedInstrument): string {
  if (type === 'ondrel2' || id === '2D Horizontal Profiler 1 MHz') return '.odl'
  return type === 'pellix2' ? '.plx2' : '.orvex'
}
