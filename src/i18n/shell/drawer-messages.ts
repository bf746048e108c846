/*
 * Builds a flat table in all seven languages. Without dots in the keys, each text lies at the root
 * and is read as `t('closeDrawer')`.
 */
import { defineMessages } from '@/i18n/messages'

export const drawerMessages = defineMessages({
  closeDrawer: {
    en: 'Close the panel',
    de: 'Seitenleiste schließen',
    fr: 'Fermer le panneau',
    es: 'Cerrar el panel',
    pt: 'Fechar o painel',
    ja: 'パネルを閉じる',
    zh: '关闭面板',
  },
  commandLog: {
    en: 'Command log',
    de: 'Befehlsprotokoll',
    fr: 'Journal des commandes',
    es: 'Registro de comandos',
    pt: 'Registro de comandos',
    ja: 'コマンドログ',
    zh: '命令日志',
  },
})
