import { readFileSync } from 'node:fs'
import { mkdir, readdir, readFile, rename, rm, stat, utimes, writeFile } from 'node:fs/promises'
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
  'scripts/bill-of-materials.mjs',
]

/** Each build has a folder of its own, so that a start during the next build finds one that is whole. */
const dist = join(root, 'dist')
/** Holds the name of the newest build's folder; is as old as the sources in it. */
const latest = join(dist, 'latest')

/** The host's program in the newest build. */
export const findHostProgram = () => join(dist, readFileSync(latest, 'utf8'), 'host/main.js')

/** Builds unless a build is newer than every source. Several processes may ask at once; one builds, the others wait. */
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
  const name = `build-${startedAt.getTime()}`
  const folder = join(dist, name)
  console.log('Building ...')
  const { build: buildPages } = await import('vite')
  await buildPages({ root, logLevel: 'warn', build: { outDir: join(folder, 'pages'), emptyOutDir: true } })
  await buildHost(join(folder, 'host'))

  const previous = await readFile(latest, 'utf8').catch(() => '')
  await writeFile(`${latest}.new`, name)
  // What was changed while the build ran may not be in it.
  await utimes(`${latest}.new`, startedAt, startedAt)
  await rename(`${latest}.new`, latest)
  // The previous one stays: a host may just be starting from it.
  const names = (await readdir(dist)).filter(other => other.startsWith('build-') && ![name, previous].includes(other))
  await Promise.all(names.map(other => rm(join(dist, other), { recursive: true, force: true })))
}

async function buildHost(folder) {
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
  const built = await stat(latest).catch(() => undefined)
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
  const lock = join(dist, 'building')
  await mkdir(dist, { recursive: true })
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
