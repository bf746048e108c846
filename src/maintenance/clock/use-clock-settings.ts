import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { formatLocalDateTime, formatUtcDateTime } from '@/base/dates'
import { sleep } from '@/base/timing'
import { parseInstant } from '@/components/fields/date-time-text'
import { LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import { reportSuccess } from '@/instruments/logging/report-success'
import type { LiveInstrument } from '@/instruments/objects/class-lookup'
import { readInstrumentClock } from '@/instruments/objects/read-clock'
import { writeInstrumentClock } from '@/instruments/objects/write-clock'
import { useAppStore } from '@/instruments/stores/app-store'
import { reportFailedRead } from '@/instruments/stores/report-failed-read'

const tickMs = 1000
/** By then the first reading has been taken for a change, which it is not. */
const afterFirstReadingMs = 100

/** Shows the instrument's clock in the computer's local time, and sets it. Reads it at once. */
export function useClockSettings(getInstrument: () => LiveInstrument) {
  const appStore = useAppStore()
  const timeText = ref('')
  const usesComputerTime = ref(false)
  const isBusy = ref(false)
  const isChanged = ref(false)
  const shownDate = shallowRef<Date>()
  const computerTimeWhenRead = ref('')

  const isTyped = computed(() => timeText.value !== (shownDate.value ? formatLocalDateTime(shownDate.value) : ''))
  // One hour of the autumn comes twice, and its text does not say which of the two was read.
  const date = computed(() => (isTyped.value ? parseLocalTime(timeText.value) : shownDate.value))
  const utcText = computed(() => (date.value ? formatUtcDateTime(date.value) : ''))

  function show(instant: Date): void {
    shownDate.value = instant
    timeText.value = formatLocalDateTime(instant)
  }

  function followComputer(): void {
    if (usesComputerTime.value) show(new Date())
  }

  async function read(): Promise<void> {
    isBusy.value = true
    try {
      show(await readInstrumentClock(getInstrument(), appStore.useUTC))
      computerTimeWhenRead.value = formatLocalDateTime(new Date())
    } catch (failure) {
      reportFailedRead(failure, LogMap.UPDATE_TIME_FAILED, 'Failed to read clock')
    } finally {
      isBusy.value = false
    }
  }

  function getTime(): Date {
    followComputer()
    if (timeText.value === '') throw new Error('Time can not be undefined')
    if (!date.value) throw new Error(`"${timeText.value}" is not a time`)
    return date.value
  }

  async function save(): Promise<void> {
    isBusy.value = true
    try {
      const instrument = getInstrument()
      // A wake-up takes seconds, by which the clock would be slow.
      if (usesComputerTime.value && 'needWakeUp' in instrument && instrument.needWakeUp) await instrument.inquireState()
      reportSuccess(await writeInstrumentClock(instrument, appStore.useUTC, getTime), LogMap.UPDATE_TIME_OK)
    } catch (failure) {
      reportFailure(failure, LogMap.UPDATE_TIME_FAILED, 'Failed to set clock')
    } finally {
      isChanged.value = false
      usesComputerTime.value = false
      isBusy.value = false
    }
  }

  async function readFirst(): Promise<void> {
    await read()
    const firstText = timeText.value
    await sleep(afterFirstReadingMs)
    isChanged.value = usesComputerTime.value || timeText.value !== firstText
  }

  // At once too: the first reading depends on it.
  watch(
    () => appStore.showAdvanced,
    isAdvanced => (appStore.useUTC ||= !isAdvanced),
    { immediate: true },
  )
  watch(timeText, () => (isChanged.value ||= !usesComputerTime.value))
  watch(usesComputerTime, async isOn => {
    if (isOn) followComputer()
    else await read()
    isChanged.value = true
  })
  // The instrument's figures stay, and now mean another instant.
  watch(
    () => appStore.useUTC,
    async () => {
      if (!usesComputerTime.value && !isTyped.value) await read()
      isChanged.value = true
    },
  )
  const timer = setInterval(followComputer, tickMs)
  onScopeDispose(() => clearInterval(timer))
  void readFirst()

  return {
    timeText,
    utcText,
    /** To compare the clocks by; empty while the field shows something else than the instrument's. */
    computerTimeWhenRead: computed(() => (usesComputerTime.value || isTyped.value ? '' : computerTimeWhenRead.value)),
    usesComputerTime,
    isBusy,
    isChanged,
    save,
  }
}

/** A local time with or without its seconds; nothing for any other text, and for a time that never was. */
function parseLocalTime(text: string): Date | undefined {
  const instant = parseInstant(text.trim(), false) ?? parseInstant(`${text.trim()}:00`, false)
  return instant === undefined ? undefined : new Date(instant)
}
