import { shallowRef } from 'vue'
import { LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'

const fields: Intl.DateTimeFormatOptions = {
  year: 'numeric',
  month: 'numeric',
  day: 'numeric',
  hour: 'numeric',
  minute: '2-digit',
  timeZone: 'UTC',
}

/** Gives a function that writes UTC times as the system's region does; nothing until the host has told the region. */
export function useDateFormat(): (date?: Date) => string {
  const { runtimeBridge } = window
  const format = shallowRef(runtimeBridge ? undefined : new Intl.DateTimeFormat(undefined, fields))
  runtimeBridge
    ?.getSystemLocale()
    .then(locale => (format.value = new Intl.DateTimeFormat(locale, fields)))
    .catch(failure => reportFailure(failure, LogMap.GENERIC_ERROR))
  return date => (date && format.value?.format(date)) ?? ''
}
