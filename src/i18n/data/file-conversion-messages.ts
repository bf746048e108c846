import { defineMessages } from '@/i18n/messages'

export const fileConversionMessages = defineMessages({
  mergeFiles: {
    en: 'Merge multiple files (no compatibility check).',
    de: 'Mehrere Dateien zusammenführen (ohne Prüfung der Verträglichkeit).',
    fr: 'Fusionner plusieurs fichiers (sans contrôle de compatibilité).',
    es: 'Combinar varios archivos (sin comprobar su compatibilidad).',
    pt: 'Mesclar vários arquivos (sem verificação de compatibilidade).',
    ja: '複数のファイルを結合する（互換性は確認しません）。',
    zh: '合并多个文件（不检查兼容性）。',
  },
})
