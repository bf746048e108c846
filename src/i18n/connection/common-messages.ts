import type { MessageRows } from '../messages'

export const commonMessages = {
  'common.connect': {
    en: 'Connect',
    de: 'Verbinden',
    fr: 'Connecter',
    es: 'Conectar',
    pt: 'Conectar',
    ja: '接続',
    zh: '连接',
  },
  'common.connection': {
    en: 'Connection',
    de: 'Verbindung',
    fr: 'Connexion',
    es: 'Conexión',
    pt: 'Conexão',
    ja: '接続',
    zh: '连接',
  },
  'common.virtualConnection': {
    en: 'Virtual connection',
    de: 'Virtuelle Verbindung',
    fr: 'Connexion virtuelle',
    es: 'Conexión virtual',
    pt: 'Conexão virtual',
    ja: '仮想接続',
    zh: '虚拟连接',
  },
  'common.bytesWritten': {
    en: 'Bytes written',
    de: 'Gesendete Bytes',
    fr: 'Octets écrits',
    es: 'Bytes escritos',
    pt: 'Bytes escritos',
    ja: '送信バイト数',
    zh: '已写入字节数',
  },
  'common.bytesRead': {
    en: 'Bytes read',
    de: 'Empfangene Bytes',
    fr: 'Octets lus',
    es: 'Bytes leídos',
    pt: 'Bytes lidos',
    ja: '受信バイト数',
    zh: '已读取字节数',
  },
} satisfies MessageRows
