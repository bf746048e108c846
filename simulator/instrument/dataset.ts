/** What an instrument knows to write about a past deployment. */
interface PastDeployment {
  family: string
  serialNumber: number
  /** The text that recordings begin with. */
  configuration: string
  recording: Buffer
  /** Gives the recording without its bursts. */
  recordAverages(): Buffer
  systemLog: string[]
}

const extensions: Record<string, string> = { ondrel2: 'odl', pellix2: 'plx2' }

/** Those that keep more of a deployment than its recording. */
const familiesWithDatasets = ['ondrel2', 'welm2', 'horizontalProfiler2D']

/** The files that a deployment left on the recorder; the recording comes first. */
export function listDataset(past: PastDeployment): [name: string, bytes: Buffer][] {
  const stem = `A${past.serialNumber}_001`
  const extension = extensions[past.family] ?? 'orvex'
  const recording: [string, Buffer] = [`${stem}.${extension}`, past.recording]
  if (!familiesWithDatasets.includes(past.family)) return [recording]
  return [
    recording,
    [`${stem}_avgd.${extension}`, past.recordAverages()],
    [`${stem}.cfg`, Buffer.from(past.configuration)],
    [`${stem}_sys.log`, Buffer.from(past.systemLog.map(line => `${line}\r\n`).join(''))],
  ]
}
