import type { Language } from '../messages'

export type MessageRows = Record<string, Record<Language, string>>
