import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vitest/config'

const alias = { '@': fileURLToPath(new URL('./src', import.meta.url)) }
const define = { __APP_VERSION__: JSON.stringify('0.0.0-test') }
const waitLimitMs = 30_000

export default defineConfig({
  test: {
    projects: [
      {
        plugins: [vue()],
        // Node would take the toolkit's build for servers, which has no dialogs and no notifications.
        resolve: {
          alias: [
            { find: /^quasar$/, replacement: 'quasar/dist/quasar.client.js' },
            { find: '@', replacement: alias['@'] },
          ],
        },
        define,
        test: {
          name: 'unit',
          include: ['src/**/*.test.ts', 'simulator/**/*.test.ts'],
          environment: 'node',
          setupFiles: ['scripts/unit-test-setup.ts'],
          // Limits only end what hangs. They leave room for a machine whose cores are all busy: no test sets its own.
          testTimeout: 120_000,
          hookTimeout: 120_000,
          expect: { poll: { timeout: waitLimitMs } },
          provide: { waitLimitMs },
        },
      },
      {
        resolve: { alias },
        define,
        test: {
          name: 'application',
          include: ['e2e/**/*.test.ts'],
          environment: 'node',
          testTimeout: 240_000,
          hookTimeout: 180_000,
          expect: { poll: { timeout: 60_000 } },
          // Each file starts the real host, a browser and instruments: more at once would starve their clocks.
          maxWorkers: 3,
          // After the unit tests, for the same reason.
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
})
