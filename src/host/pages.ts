import { readdir, readFile } from 'node:fs/promises'
import { extname, join, sep } from 'node:path'

export interface Page {
  contentType: string
  body: Uint8Array
}

/** Gives the file that stands at an address path like "/assets/index.js" (and query like "?t=1"), or undefined. */
export type PageSource = (path: string, query: string) => Promise<Page | undefined>

const contentTypes: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.gif': 'image/gif',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.map': 'application/json; charset=utf-8',
  '.md': 'text/markdown; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.mp3': 'audio/mpeg',
  '.mp4': 'video/mp4',
  '.pdf': 'application/pdf',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
  '.webmanifest': 'application/manifest+json',
  '.webp': 'image/webp',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
}

/**
 * The built pages, held in memory: an update of the files can't mix versions under a running window, and a path that
 * isn't one of theirs leads nowhere.
 */
export async function readBuiltPages(folder: string): Promise<PageSource> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true })
  const pages = new Map<string, Page>()
  await Promise.all(
    entries
      .filter(entry => entry.isFile())
      .map(async entry => {
        const file = join(entry.parentPath, entry.name)
        const path = file.slice(folder.length).split(sep).join('/')
        const contentType = contentTypes[extname(file).toLowerCase()] ?? 'application/octet-stream'
        pages.set(path, { contentType, body: await readFile(file) })
      }),
  )
  return async path => pages.get(path)
}

/** Pages of a development server, fetched anew each time. */
export function developmentPages(address: string): PageSource {
  return async (path, query) => {
    const response = await fetch(new URL(path + query, address))
    if (!response.ok) return undefined
    return {
      contentType: response.headers.get('content-type') ?? 'application/octet-stream',
      body: new Uint8Array(await response.arrayBuffer()),
    }
  }
}
