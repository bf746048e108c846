import type { AppI18n } from '../create-i18n'
import { fileConverterMessages } from '../data/file-converter-messages'
import { helpGuideMessages } from './help-guide-messages'
import { sharedReleaseLogMessages } from './release-log-messages'
import { sharedAppLogMessages } from './software-log-messages'
import { thirdPartyPackagesMessages } from './third-party-packages-messages'

export const uiModulesI18n = Symbol('uiModulesI18n')

/** No two of them share a top-level key, and none has German or French. */
const tables = [fileConverterMessages, helpGuideMessages, sharedAppLogMessages, sharedReleaseLogMessages, thirdPartyPackagesMessages]

/** Puts the texts of the ready-made components among the global messages, which stand behind every local table. */
export function uiModulesI18nPlugin({ global }: AppI18n): symbol {
  for (const [language, messages] of tables.flatMap(table => Object.entries(table))) {
    global.mergeLocaleMessage(language, messages)
  }
  return uiModulesI18n
}
