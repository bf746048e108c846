import { isPlainRecord } from '@/base/objects'
import { withTimeout } from '@/base/timing'

export interface UpdateImageOptions {
  swuFile: File
  hostName: string
  port: number
  ssl: 'secure' | 'insecure'
  /** Put before the server's own paths. */
  path?: string
}

/** Reports of progress come with a whole percentage, the server's other messages without. */
type StatusCallback = (text: string, percent?: number) => void

/**
 * Sends an image to the update server of an instrument, which tells of the installation over a WebSocket:
 *
 *     const client = new UpdateImageClient({ swuFile, hostName: 'buoy.local', port: 8080, ssl: 'insecure' })
 *     const isInstalled = await client.update(120_000, (text, percent) => ...)
 */
export class UpdateImageClient {
  readonly file: File
  readonly urlUpload: string
  readonly urlStatus: string

  constructor({ swuFile, hostName, port, ssl, path = '' }: UpdateImageOptions) {
    const server = `${hostName}:${port}${path}`
    this.file = swuFile
    this.urlUpload = ssl === 'secure' ? `https://${server}/upload` : `http://${server}/upload`
    this.urlStatus = ssl === 'secure' ? `wss://${server}/wss` : `ws://${server}/ws`
  }

  /** True when the server has reported a successful installation. Never fails. */
  update(timeoutMs = 300_000, onStatus?: StatusCallback): Promise<boolean> {
    return this.startTasks(timeoutMs, onStatus)
  }

  async startTasks(timeoutMs: number, onStatus?: StatusCallback): Promise<boolean> {
    const abandon = new AbortController()
    // Before the upload: the server installs, and reports, while the image still comes.
    const finished = this.waitUpdateFinished(timeoutMs, onStatus, abandon.signal)
    // It may fail while only the upload is awaited.
    finished.catch(() => undefined)
    try {
      if (await this.upload(timeoutMs, percent => onStatus?.(`Uploading ${percent}%`, percent))) {
        return await withTimeout(timeoutMs, finished)
      }
      const text = 'Upload failed. WebSocket task cancelled.'
      console.log(text)
      onStatus?.(text)
    } catch (failure) {
      console.error('Timeout error:', failure)
      onStatus?.('Timeout error')
    } finally {
      abandon.abort()
    }
    return false
  }

  /** Never fails. */
  async upload(timeoutMs: number, onProgress?: (percent: number) => void): Promise<boolean> {
    console.log('Start uploading image...')
    try {
      const { status } = await this.syncUpload(timeoutMs, onProgress)
      if (status === 200) console.log('Software image uploaded successfully. Wait for installation to be finished...')
      else console.error('Cannot upload software image:', status)
      return status === 200
    } catch (failure) {
      console.error('Upload error:', failure)
      return false
    }
  }

  /** Not by `fetch`, which tells nothing of an upload's progress. */
  syncUpload(timeoutMs: number, onProgress?: (percent: number) => void): Promise<{ status: number }> {
    return new Promise((resolve, reject) => {
      const request = new XMLHttpRequest()
      request.open('POST', this.urlUpload)
      request.timeout = timeoutMs
      // The content type is left to the browser: only that knows the form's boundary.
      request.setRequestHeader('Cache-Control', 'no-cache')
      request.upload.onprogress = ({ lengthComputable, loaded, total }) => {
        if (lengthComputable) onProgress?.(Math.round((loaded * 100) / total))
      }
      request.onload = () => resolve({ status: request.status })
      request.onerror = request.onabort = () => reject(new Error(`The request to ${this.urlUpload} failed`))
      request.ontimeout = () => reject(new Error(`${this.urlUpload} did not answer in ${timeoutMs} ms`))
      const form = new FormData()
      form.append('file', this.file)
      request.send(form)
    })
  }

  /** Whether the installation succeeded; false also when the signal ends the wait. */
  async waitUpdateFinished(timeoutMs: number, onStatus?: StatusCallback, signal?: AbortSignal): Promise<boolean> {
    const socket = new WebSocket(this.urlStatus)
    let timer: ReturnType<typeof setTimeout> | undefined
    try {
      return await new Promise<boolean>((resolve, reject) => {
        timer = setTimeout(() => reject(new Error('timeout')), timeoutMs)
        signal?.addEventListener('abort', () => resolve(false))
        socket.onerror = () => {
          console.error('WebSocket error')
          reject(new Error('WebSocket connection failed'))
        }
        socket.onmessage = ({ data }) => {
          const outcome = typeof data === 'string' ? readReport(data, onStatus) : undefined
          if (outcome !== undefined) resolve(outcome)
        }
      })
    } finally {
      clearTimeout(timer)
      socket.onerror = socket.onmessage = null
      socket.close()
    }
  }
}

/** Passes a report on, and gives the installation's outcome if it tells one. */
function readReport(data: string, onStatus?: StatusCallback): boolean | undefined {
  const report = parseObject(data)
  if (report?.type === 'step') {
    const [step, count, percent] = [report.step, report.number, report.percent].map(Number)
    const overall = Math.round((100 * (step - 1) + percent) / count)
    if (Number.isFinite(overall)) onStatus?.(`${overall}% (${step} of ${count})`, overall)
  }
  if (report?.type !== 'message' || typeof report.text !== 'string') return undefined
  onStatus?.(report.text)
  if (report.text.includes('SWUPDATE successful')) return true
  return report.text.includes('Installation failed') ? false : undefined
}

function parseObject(text: string): Record<string, unknown> | undefined {
  try {
    const value: unknown = JSON.parse(text)
    return isPlainRecord(value) ? value : undefined
  } catch {
    console.error('JSON parse error:', text)
    return undefined
  }
}
