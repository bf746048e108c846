import { mkdir, readdir, rename, rm, stat, utimes, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = fileURLToPath(new URL('..', import.meta.url))

const sources = [
  'src',
  'public',
  'index.html',
  'package.json',
  'package-lock.json',
  'vite.config.ts',
  'scripts/build.mjs',
]
const stamp = join(root, 'dist/built')

/** Builds unless dist/ is newer than every source. Several processes may ask at once; one builds, the others wait. */
export async function buildIfNeeded() {
  if (await isFresh()) return
  const unlock = await lockBuild()
  try {
    if (!(await isFresh())) await build()
  } finally {
    await unlock()
  }
}

async function build() {
  const startedAt = new Date()
  const next = join(root, `dist/next-${process.pid}`)
  console.log('Building ...')
  try {
    const { build: buildPages } = await import('vite')
    await buildPages({ root, logLevel: 'warn', build: { outDir: join(next, 'pages'), emptyOutDir: true } })
    await buildHost(join(next, 'host'))
    // Both are replaced at the very end: a failed build leaves the last good one, and a start meanwhile finds either.
    for (const part of ['pages', 'host']) {
      const place = join(root, 'dist', part)
      await rename(place, join(next, `old-${part}`)).catch(() => {})
      await rename(join(next, part), place)
    }
  } finally {
    await rm(next, { recursive: true, force: true })
  }
  await writeFile(stamp, '')
  // What was changed while the build ran may not be in it.
  await utimes(stamp, startedAt, startedAt)
}

export async function buildHost(folder) {
  const { build: bundle } = await import('esbuild')
  const { default: packageJson } = await import('../package.json', { with: { type: 'json' } })
  const common = {
    absWorkingDir: root,
    bundle: true,
    logLevel: 'warning',
    tsconfig: join(root, 'tsconfig.json'),
    define: { __APP_VERSION__: JSON.stringify(packageJson.version) },
  }
  await bundle({
    ...common,
    entryPoints: ['src/host/main.ts'],
    outfile: join(folder, 'main.js'),
    platform: 'node',
    target: 'node20',
    format: 'esm',
    // Packages are loaded from node_modules: some carry programs of their own beside their scripts.
    packages: 'external',
    sourcemap: true,
  })
  await bundle({
    ...common,
    entryPoints: ['src/host/bridge/main.ts'],
    outfile: join(folder, 'bridge.js'),
    platform: 'browser',
    target: 'es2023',
    format: 'iife',
  })
}

async function isFresh() {
  const built = await stat(stamp).catch(() => undefined)
  if (!built) return false
  const times = await Promise.all(sources.map(source => newestChange(join(root, source))))
  return Math.max(...times) < built.mtimeMs
}

async function newestChange(path) {
  const info = await stat(path).catch(() => undefined)
  if (!info) return 0
  if (!info.isDirectory()) return /\.test\.ts$/.test(path) ? 0 : info.mtimeMs
  const names = await readdir(path)
  // The folder's own time tells of files that were removed.
  return Math.max(info.mtimeMs, ...(await Promise.all(names.map(name => newestChange(join(path, name))))))
}

async function lockBuild() {
  const lock = join(root, 'dist/building')
  await mkdir(join(root, 'dist'), { recursive: true })
  for (;;) {
    try {
      await mkdir(lock)
      // A long build keeps its lock fresh; one that was killed leaves a lock that grows old.
      const timer = setInterval(() => void utimes(lock, new Date(), new Date()).catch(() => {}), 2000)
      return async () => {
        clearInterval(timer)
        await rm(lock, { recursive: true, force: true })
      }
    } catch (error) {
      if (error.code !== 'EEXIST') throw error
      const age = await stat(lock).then(
        info => Date.now() - info.mtimeMs,
        () => 0,
      )
      if (age > 20_000) await rm(lock, { recursive: true, force: true })
      await new Promise(resolve => setTimeout(resolve, 200))
    }
  }
}

if (process.argv[1] === fileURLToPath(import.meta.url)) await buildIfNeeded()
