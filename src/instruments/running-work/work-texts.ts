import { workMessages, type WorkName } from '@/i18n/connection/work-messages'
import { createTranslator } from '@/i18n/translator'
import { LogMap } from '../logging/logger'
import { reportFailure } from '../logging/report-failure'
import { useAppStore } from '../stores/app-store'

export type { WorkName }

/** A sentence of `workMessages` about that work, in the user's language. */
export function sayOfWork(key: string, name: WorkName): string {
  const t = createTranslator(workMessages, useAppStore().locale)
  return t(key, { name: t(`${name}.name`), cost: t(`${name}.cost`) })
}

export const warnOfWork = (message: string) => reportFailure(new Error(message), LogMap.GENERIC_ERROR)
