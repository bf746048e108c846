import { useI18n } from 'vue-i18n'
import { defineMessages } from '../messages'
import { contextMessages } from './context-messages'
import { deploymentMessages } from './deployment-messages'
import { echoSounderMessages } from './echo-sounder-messages'
import { hardwareMessages } from './hardware-messages'
import { measurementMessages } from './measurement-messages'
import { pageMessages } from './page-messages'
import { startMessages } from './start-messages'
import { summaryMessages } from './summary-messages'

/** All texts of the planning page. The labels, tooltips and alerts of a plan's fields are keys of this table. */
export const planningMessages = defineMessages({
  ...pageMessages,
  ...startMessages,
  ...hardwareMessages,
  ...contextMessages,
  ...measurementMessages,
  ...echoSounderMessages,
  ...deploymentMessages,
  ...summaryMessages,
})

/** `const { t } = usePlanningI18n()` in a component's set-up. A key that the table lacks is shown as it is. */
export const usePlanningI18n = () => useI18n({ useScope: 'local', messages: planningMessages })
