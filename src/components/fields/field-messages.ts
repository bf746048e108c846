/*
 * Holds the labels and the error text of the date-time and range fields in English, Spanish,
 * Japanese, Portuguese and Chinese.
 */
import { defineTvMessages } from '@/i18n/messages'

/**
 * These keys carry a dotted prefix, unlike the bare names in the two groups below.
 */
export const dateTimeMessages = defineTvMessages({
  'fields.dateTime.invalid': {
    en: 'Enter a valid date and time.',
    es: 'Introduzca una fecha y hora válidas.',
    ja: '有効な日時を入力してください。',
    pt: 'Insira uma data e hora válidas.',
    zh: '请输入有效的日期和时间。',
  },
  'fields.dateTime.openPicker': {
    en: 'Open date and time picker',
    es: 'Abrir el selector de fecha y hora',
    ja: '日時の選択を開く',
    pt: 'Abrir o seletor de data e hora',
    zh: '打开日期和时间选择器',
  },
})

export const timestampRangeMessages = defineTvMessages({
  startTime: { en: 'Start time', es: 'Hora de inicio', ja: '開始時刻', pt: 'Hora de início', zh: '开始时间' },
  endTime: { en: 'End time', es: 'Hora de fin', ja: '終了時刻', pt: 'Hora de término', zh: '结束时间' },
})

/**
 * The placeholder must keep the same name in each language; with the label "Y" the English text
 * becomes "Min Y".
 */
export const numberRangeMessages = defineTvMessages({
  min: { en: 'Min {valueLabel}', es: 'Mín. {valueLabel}', ja: '最小 {valueLabel}', pt: 'Mín. {valueLabel}', zh: '最小 {valueLabel}' },
  max: { en: 'Max {valueLabel}', es: 'Máx. {valueLabel}', ja: '最大 {valueLabel}', pt: 'Máx. {valueLabel}', zh: '最大 {valueLabel}' },
})
