/*
 * Installs the plugin on a fresh i18n instance and reads sample keys from the merged tables.
 */
import { expect, it } from 'vitest'
import { createAppI18n } from '../create-i18n'
import { uiModulesI18nPlugin } from './ui-modules-i18n'

// Spanish shows that the tables arrive, German that each text falls back to English, even where
// the source rows have a German one.
it.each([
  ['es', ['Paquetes de terceros', 'Notas de la versión', 'Registros de la aplicación', 'Ayuda', 'Cancelar']],
  ['de', ['Third Party Packages', 'Release Log', 'App logs', 'Help', 'Cancel']],
] as const)('gives the texts of all tables in "%s"', (language, expected) => {
  const i18n = createAppI18n(language)
  uiModulesI18nPlugin(i18n)
  const keys = ['thirdPartyPackages', 'releaseLog', 'appLogs', 'TvHelpGuide.title', 'btn.cancel']
  expect(keys.map(key => i18n.global.t(key))).toEqual(expected)
})
