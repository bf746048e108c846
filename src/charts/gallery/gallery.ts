// The charts with made data, in development only: `npx vite`, then /src/charts/gallery/index.html
// (with ?dark for the dark theme; the scene follows a #).
import { Dark, Quasar } from 'quasar'
import { createApp } from 'vue'
import { quasarOptions } from '@/components/quasar'
import '@/components/theme'
import { createAppI18n } from '@/i18n/create-i18n'
import Gallery from './Gallery.vue'

const app = createApp(Gallery).use(Quasar, quasarOptions).use(createAppI18n())
// As uncaught errors, which whoever drives the page sees.
app.config.errorHandler = reportError
Dark.set(location.search.includes('dark'))
app.mount('#app')
