import 'fake-indexeddb/auto'
import { afterEach, expect, it, vi } from 'vitest'
import { createLogStore } from '@/engine/log/log-store'

let databases = 0
const newName = () => `log-${databases++}`
const start = Date.now() - 3_600_000
const minute = (n: number) => new Date(start + n * 60_000)

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

it('removes at opening what is 30 days old and keeps the installation id', async () => {
  const dbName = newName()
  const store = await createLogStore({ dbName })
  const now = Date.now()
  const limit = now - 30 * 86_400_000
  await store.addLog({ message: 'old', when: new Date(limit) })
  await store.addLog({ message: 'young', when: new Date(limit + 1) })
  await store.addLog({ message: 'timeless' })

  vi.useFakeTimers({ toFake: ['Date'], now })
  const reopened = await createLogStore({ dbName })
  expect((await reopened.getAllLogs()).map(entry => entry.message)).toEqual(['young'])
  expect(reopened.logUUID).toBe(store.logUUID)
  await reopened.clearAllLogs()
  expect(await reopened.getSize()).toBe(0)
  expect((await createLogStore({ dbName })).logUUID).toBe(store.logUUID)
  expect((await createLogStore({ dbName: newName() })).logUUID).not.toBe(store.logUUID)
})

it('pages and counts the matching entries in both directions', async () => {
  const store = await createLogStore({ dbName: newName() })
  for (let n = 0; n < 12; n++) {
    await store.addLog({ n, level: n % 2 ? 'ERROR' : 'INFO', code: n === 3 ? '1051' : 1051, when: minute(n) })
  }
  const filter = { level: 'ERROR', code: 1051 }
  const page = async (query: Parameters<typeof store.getFrom>[0]) => (await store.getFrom(query)).map(entry => entry.n)
  expect(await page({ filter })).toEqual([1, 5, 7, 9, 11])
  expect(await page({ filter, fromIndex: 1, size: 2, direction: 'prev' })).toEqual([9, 7])
  expect([await page({ fromIndex: 3, size: 2 }), await page({ fromIndex: 12 })]).toEqual([[3, 4], []])
  expect(await page({ fromDate: minute(9), direction: 'prev' })).toEqual([11, 10, 9])
  expect(await store.getSize({ filter, fromDate: minute(6) })).toBe(3)
  expect([await store.getSize({ filter: {} }), await store.getSize({ fromDate: minute(8) })]).toEqual([12, 4])
})

it('adds what the shell tells of the system, and keeps every record even when it cannot', async () => {
  const getOs = vi.fn().mockResolvedValueOnce({ distro: 'Debian' }).mockRejectedValueOnce(new Error('host gone'))
  vi.spyOn(console, 'warn').mockReturnValue()
  vi.stubGlobal('window', { os: { getOs } })
  const store = await createLogStore({ dbName: newName() })
  await store.addLog({ when: minute(1) })
  await store.addLog({ when: minute(2) })
  const [first, second] = await store.getAllLogs()
  expect(first.osInfo).toEqual({ distro: 'Debian' })
  expect(second).not.toHaveProperty('osInfo')
  expect(second).toHaveProperty('userAgent.browser')
})

it('stores no password and no access token', async () => {
  const store = await createLogStore({ dbName: newName() })
  const entry = {
    when: minute(1),
    message: 'SETETH,IP="1.2.3.4",PASSWORD="s3cret" failed',
    stack: 'Error: refused\n    at call (http://127.0.0.1:4711/?access=s3cret:106:19)',
    arguments: { ip: '1.2.3.4', password: 's3cret' },
    connectionOptions: { login: [{ username: 'diver', password: 's3cret' }] },
  }
  await store.addLog(entry)
  const [stored] = await store.getAllLogs()
  expect(JSON.stringify(stored)).not.toContain('s3cret')
  expect(stored).toMatchObject({
    when: entry.when,
    stack: expect.stringContaining(':106:19)'),
    arguments: { ip: '1.2.3.4' },
  })
  expect(entry.arguments.password).toBe('s3cret')
})
