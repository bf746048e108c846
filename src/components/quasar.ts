import { Dialog, Loading, Notify, type QuasarPluginOptions } from 'quasar'
import { mapIcon } from './icons/font-icons'

// The toolkit reads `iconMapFn` here, but its types know it only on the running instance.
const config: QuasarPluginOptions['config'] & { iconMapFn: typeof mapIcon } = {
  iconMapFn: mapIcon,
  notify: { position: 'bottom-right', timeout: 5000 },
  loading: { delay: 200 },
}

/** For `app.use(Quasar, quasarOptions)`: one set-up for the application and for the tests of components. */
export const quasarOptions: Partial<QuasarPluginOptions> = { plugins: { Dialog, Loading, Notify }, config }
