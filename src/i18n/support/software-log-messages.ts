/*
 * Builds two tables from common rows: one in seven languages for a dialog, one in five for the
 * global messages. A change to a row therefore reaches both.
 */
import { defineMessages, defineTvMessages } from '../messages'

/**
 * Each row needs all seven languages, because `defineMessages` demands them, although the shared
 * table drops German and French. The names become top-level global keys through that table, so a
 * new one must not occur in another table merged there.
 */
const rows = {
  clearLog: { en: 'Clear log', de: 'Protokoll löschen', fr: 'Effacer le journal', es: 'Borrar registro', pt: 'Limpar registro', ja: 'ログを消去', zh: '清除日志' },
  clearsApplicationLog: {
    en: 'This clears only the application log, not instruments logs',
    de: 'Löscht nur das Protokoll der Anwendung, nicht die der Geräte',
    fr: 'N’efface que le journal de l’application, pas ceux des instruments',
    es: 'Solo borra el registro de la aplicación, no los de los instrumentos',
    pt: 'Limpa apenas o registro do aplicativo, não os dos instrumentos',
    ja: 'アプリケーションのログだけを消去します。機器のログは消去しません',
    zh: '仅清除应用程序日志，不清除仪器日志',
  },
  confirm: { en: 'Confirm', de: 'Bestätigen', fr: 'Confirmer', es: 'Confirmar', pt: 'Confirmar', ja: '確認', zh: '确认' },
  errorCode: { en: 'Error code', de: 'Fehlercode', fr: 'Code d’erreur', es: 'Código de error', pt: 'Código de erro', ja: 'エラーコード', zh: '错误代码' },
  logLevel: { en: 'Log level', de: 'Protokollstufe', fr: 'Niveau', es: 'Nivel de registro', pt: 'Nível de registro', ja: 'ログレベル', zh: '日志级别' },
  noLogsFound: {
    en: 'No application logs found',
    de: 'Keine Protokolleinträge der Anwendung gefunden',
    fr: 'Aucune entrée dans le journal de l’application',
    es: 'No se encontraron registros de la aplicación',
    pt: 'Nenhum registro do aplicativo encontrado',
    ja: 'アプリケーションのログはありません',
    zh: '未找到应用程序日志',
  },
  wantToClearLocal: {
    en: 'Do you want to clear the local logs?',
    de: 'Möchten Sie die lokalen Protokolle löschen?',
    fr: 'Voulez-vous effacer les journaux locaux ?',
    es: '¿Desea borrar los registros locales?',
    pt: 'Deseja limpar os registros locais?',
    ja: 'ローカルのログを消去しますか？',
    zh: '是否清除本地日志？',
  },
}

/**
 * Keeps German and French, which the shared table below leaves out.
 */
export const softwareLogDialogMessages = defineMessages(rows)

/**
 * `appLogs` stands outside the rows because it has no German or French, which the dialog's table
 * would require. The spread comes last, so a row of the same name would replace it.
 */
export const sharedAppLogMessages = defineTvMessages({
  appLogs: { en: 'App logs', es: 'Registros de la aplicación', ja: 'アプリのログ', pt: 'Registros do aplicativo', zh: '应用日志' },
  ...rows,
})
