import { useI18n } from 'vue-i18n'
import { defineMessages } from '../messages'
import { clockMessages } from './clock-messages'
import { firmwareChoiceMessages } from './firmware-choice-messages'
import { firmwareUploadMessages } from './firmware-upload-messages'
import { resetMessages } from './reset-messages'
import { tabMessages } from './tab-messages'

/** Everything that the maintenance page shows. */
export const maintenanceMessages = defineMessages({
  ...tabMessages,
  ...firmwareChoiceMessages,
  ...firmwareUploadMessages,
  ...clockMessages,
  ...resetMessages,
})

/** `const { t } = useMaintenanceI18n()` in a component's set-up. */
export const useMaintenanceI18n = () => useI18n({ useScope: 'local', messages: maintenanceMessages })
