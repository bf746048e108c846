import type { RecordingOptions } from '../recording/data-recorder'
import { minimumRecordingSplitSeconds } from '../recording/recording'
import type { RecordingFileHandle } from '../recording/recording-file'

/** What the user has chosen on the start card. */
export interface RecordingChoices {
  /** Undefined: no recording. */
  file: RecordingFileHandle | undefined
  appendTimestamp: boolean
  isLimited: boolean
  limitMode: 'samples' | 'duration'
  numberOfSamples: number | undefined
  /** As "hh:mm:ss". */
  maximumTime: string
  onLimit: 'stopRecording' | 'createNewFile'
  includeHeader: boolean
}

export const createRecordingChoices = (): RecordingChoices => ({
  file: undefined,
  appendTimestamp: true,
  isLimited: false,
  limitMode: 'samples',
  numberOfSamples: 1000,
  maximumTime: '01:00:00',
  onLimit: 'stopRecording',
  includeHeader: false,
})

/** 0 for a text that is no time. */
export function maximumTimeSeconds(text: string): number {
  const [, hours = 0, minutes = 0, seconds = 0] = /^(\d\d):([0-5]\d):([0-5]\d)$/.exec(text)?.map(Number) ?? []
  return hours * 3600 + minutes * 60 + seconds
}

export function recordingOptionsValid(choices: RecordingChoices): boolean {
  const { limit } = toRecordingOptions(choices)
  if (!choices.file || !limit) return true
  if (limit.mode === 'duration') return limit.value >= minimumRecordingSplitSeconds
  return Number.isInteger(limit.value) && limit.value > 0
}

export function toRecordingOptions(choices: RecordingChoices): RecordingOptions {
  const { isLimited, limitMode: mode, numberOfSamples = 0, maximumTime, onLimit, includeHeader } = choices
  if (!isLimited) return {}
  const value = mode === 'samples' ? numberOfSamples : maximumTimeSeconds(maximumTime)
  return { limit: { mode, value }, onLimit, includeHeader }
}
