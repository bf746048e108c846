// Every component in all its states, in development only: `npx vite`, then /src/components/gallery/index.html
// (with ?dark for the dark theme).
import { Dark, Quasar } from 'quasar'
import { createApp } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { createAppI18n } from '@/i18n/create-i18n'
import { quasarOptions } from '../quasar'
import '../theme'
import Gallery from './Gallery.vue'

const router = createRouter({
  history: createMemoryHistory(),
  routes: ['/', '/software'].map(path => ({
    path,
    name: path.slice(1) || 'home',
    component: { render: () => undefined },
  })),
})

createApp(Gallery).use(Quasar, quasarOptions).use(createAppI18n()).use(router).mount('#app')
Dark.set(location.search.includes('dark'))
