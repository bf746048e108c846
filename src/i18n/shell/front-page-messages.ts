/*
 * Builds a table whose dotted keys become the groups `header` and `btn`, so a text is read as
 * `t('btn.connect')`.
 */
import { defineMessages } from '../messages'

/**
 * Don't add a plain `btn` key. Before the dotted ones it would make the build throw, and after
 * them it would replace the whole group.
 */
export const frontPageMessages = defineMessages({
  'header.welcomeTo': {
    en: 'Welcome To',
    de: 'Willkommen bei',
    fr: 'Bienvenue dans',
    es: 'Bienvenido a',
    pt: 'Bem-vindo ao',
    ja: 'ようこそ',
    zh: '欢迎使用',
  },
  'btn.connect': {
    en: 'Connect',
    de: 'Verbinden',
    fr: 'Connecter',
    es: 'Conectar',
    pt: 'Conectar',
    ja: '接続',
    zh: '连接',
  },
  'btn.offlinePlanning': {
    en: 'Offline Planning',
    de: 'Offline planen',
    fr: 'Planification hors ligne',
    es: 'Planificación sin conexión',
    pt: 'Planejamento offline',
    ja: 'オフライン計画',
    zh: '离线规划',
  },
  'btn.fileConversion': {
    en: 'File Conversion',
    de: 'Dateikonvertierung',
    fr: 'Conversion de fichiers',
    es: 'Conversión de archivos',
    pt: 'Conversão de arquivos',
    ja: 'ファイル変換',
    zh: '文件转换',
  },
})
