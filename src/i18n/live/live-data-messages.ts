import { useI18n } from 'vue-i18n'
import { defineMessages } from '../messages'
import { startMessages } from './start-messages'
import { valueMessages } from './value-messages'
import { viewerMessages } from './viewer-messages'

/** Everything that the live-data page shows; the diagnostics label their values from it too. */
export const liveDataMessages = defineMessages({ ...startMessages, ...viewerMessages, ...valueMessages })

/** `const { t } = useViewerMessages()` in a component's set-up. */
export const useViewerMessages = () => useI18n({ useScope: 'local', messages: liveDataMessages })
