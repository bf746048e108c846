/*
 * Translates chart texts in a scope local to the component whose setup calls it.
 */
import { useI18n } from 'vue-i18n'
import { chartMessages } from '@/i18n/charts/chart-messages'
import type { Translate } from '@/i18n/messages'

export function useChartI18n(): { t: Translate } {
  return useI18n({ useScope: 'local', messages: chartMessages })
}
