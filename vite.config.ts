import { fileURLToPath } from 'node:url'
import { quasar, transformAssetUrls } from '@quasar/vite-plugin'
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vite'
import packageJson from './package.json' with { type: 'json' }
import { billOfMaterials } from './scripts/bill-of-materials.mjs'

export default defineConfig({
  base: './',
  plugins: [
    vue({ template: { transformAssetUrls } }),
    // Not by its path: that stands between quotes in the styles, and a folder's name may hold one.
    quasar({ sassVariables: '@/components/theme/quasar-variables.sass' }),
    billOfMaterials(),
  ],
  define: { __APP_VERSION__: JSON.stringify(packageJson.version) },
  resolve: { alias: { '@': fileURLToPath(new URL('./src', import.meta.url)) } },
  // Each build of the host would reload the page otherwise.
  server: { watch: { ignored: ['**/dist/**'] } },
  build: { target: 'es2023', chunkSizeWarningLimit: 2000 },
})
