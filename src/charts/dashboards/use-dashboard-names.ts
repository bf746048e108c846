import { useI18n } from 'vue-i18n'
import { dashboardMessages } from '@/i18n/charts/dashboard-messages'

/** The names of charts, axes and series in the user's language. A chart reads them once: key it by `locale`. */
export function useDashboardNames() {
  const { t, locale } = useI18n({ useScope: 'local', messages: dashboardMessages })

  /** A beam keeps its number; "X" and the like stay as they are. */
  function nameOf(english: string): string {
    const name = english.replace(/ \d+$/, '')
    return name in dashboardMessages.en ? t(name) + english.slice(name.length) : english
  }

  const withNames = <Series extends { label: string }>(series: readonly Series[]) =>
    series.map(entry => ({ ...entry, label: nameOf(entry.label) }))

  return { nameOf, withNames, locale }
}
