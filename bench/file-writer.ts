/**
 * From a page into a file through the bridge, against a bare WebSocket from a worker to the same file.
 * Run with: npx tsx bench/file-writer.ts
 */
import { join } from 'node:path'
import { startApplication } from '../e2e/harness'
import { measureBareWrite, writeInPieces } from './support/bare-write'

const totalBytes = 512 * 1024 * 1024
const rounds = 3

const application = await startApplication({ isQuiet: true })
try {
  const path = join(application.folder, 'output')
  let [bareSpeed, bridgeSpeed] = [0, 0]
  for (let round = 0; round < rounds; round++) {
    bareSpeed = Math.max(bareSpeed, await measureBareWrite(application.page, path, totalBytes))
    const ms = await application.page.evaluate<number>(`(async () => {
      const handle = await fileWriterBridge.openReplacement(${JSON.stringify(path)})
      const ms = await (${writeInPieces})(${totalBytes}, piece => fileWriterBridge.write(handle, piece))
      await fileWriterBridge.close(handle)
      return ms
    })()`)
    bridgeSpeed = Math.max(bridgeSpeed, totalBytes / 1000 / ms)
  }
  const percent = (100 * bridgeSpeed) / bareSpeed
  console.log(`page to file: ${bridgeSpeed.toFixed(0)} MB/s, ${percent.toFixed(0)} % of a bare WebSocket (goal: 75 %)`)
} finally {
  await application.stop()
}
