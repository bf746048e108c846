import { spawn } from 'node:child_process'
import { installPackages, run, stop } from './setup.mjs'

installPackages()
const { findHostProgram, root } = await import('./build.mjs')
const { createServer } = await import('vite')

// In a process of its own: a build switches the one that it runs in to production, where pages can't be replaced alone.
if (run(process.execPath, ['scripts/build.mjs']) !== 0) stop('The build failed.')

// The pages come through the host, so that their origin and bridge are the real ones; only the reload messages come
// straight from this server, at its own port.
const server = await createServer({ root, server: { host: '127.0.0.1', port: 5173 } })
// A busy server would close an idle connection just as the host asks on it, and the page would stay blank.
server.httpServer.keepAliveTimeout = 0
await server.listen()
const { port } = server.httpServer.address()

const host = spawn(process.execPath, [findHostProgram()], {
  stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
  env: { ...process.env, QUORVANE_PAGES: `http://127.0.0.1:${port}` },
})
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => host.connected && host.disconnect())
host.on('exit', async code => {
  await server.close()
  process.exit(code ?? 1)
})
