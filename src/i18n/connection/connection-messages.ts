import { useI18n } from 'vue-i18n'
import { defineMessages } from '../messages'
import { commonMessages } from './common-messages'
import { connectDeviceMessages } from './connect-device-messages'
import { connectedDeviceMessages } from './connected-device-messages'
import { connectingStatusMessages } from './connecting-status-messages'
import { modeDialogMessages } from './mode-dialog-messages'

/** Everything that the connection page shows before, while and after a link is opened. */
export const connectionMessages = defineMessages({
  ...commonMessages,
  ...connectDeviceMessages,
  ...modeDialogMessages,
  ...connectedDeviceMessages,
  ...connectingStatusMessages,
})

/** `const { t } = useConnectionI18n()` in a component's set-up; what the table lacks comes from the global catalogue. */
export const useConnectionI18n = () => useI18n({ useScope: 'local', messages: connectionMessages })
