import type { MessageRows } from '../messages'

export const connectingStatusMessages = {
  'connectingStatus.pleaseWait': {
    en: 'Please wait while connecting...',
    de: 'Bitte warten, die Verbindung wird hergestellt ...',
    fr: 'Veuillez patienter pendant la connexion...',
    es: 'Espere mientras se establece la conexión...',
    pt: 'Aguarde enquanto a conexão é estabelecida...',
    ja: '接続しています。お待ちください...',
    zh: '正在连接，请稍候...',
  },
  'connectingStatus.commandLineOnly': {
    en: 'Connection established for command line use only. To initialize an instrument in the software, disconnect, and connect again without “Connect to command line only”.',
    de: 'Die Verbindung dient nur der Befehlszeile. Um ein Gerät in der Software zu initialisieren, trennen Sie die Verbindung und verbinden Sie sich erneut ohne „Nur mit der Befehlszeile verbinden“.',
    fr: 'Connexion établie uniquement pour la ligne de commande. Pour initialiser un instrument dans le logiciel, déconnectez-vous, puis reconnectez-vous sans « Se connecter uniquement à la ligne de commande ».',
    es: 'Conexión establecida solo para la línea de comandos. Para inicializar un instrumento en el software, desconecte y vuelva a conectar sin «Conectar solo a la línea de comandos».',
    pt: 'Conexão estabelecida apenas para a linha de comando. Para inicializar um instrumento no software, desconecte e conecte novamente sem “Conectar apenas à linha de comando”.',
    ja: 'コマンドライン専用で接続しています。ソフトウェアで機器を初期化するには、いったん切断し、「コマンドラインのみに接続する」の選択を外して接続し直してください。',
    zh: '此连接仅供命令行使用。若要在软件中初始化仪器，请断开连接，取消选中“仅连接命令行”后重新连接。',
  },
  'connectingStatus.disconnect': {
    en: 'Disconnect',
    de: 'Trennen',
    fr: 'Déconnecter',
    es: 'Desconectar',
    pt: 'Desconectar',
    ja: '切断',
    zh: '断开连接',
  },
  'connectingStatus.abortConnection': {
    en: 'Abort connection',
    de: 'Verbindungsaufbau abbrechen',
    fr: 'Interrompre la connexion',
    es: 'Cancelar la conexión',
    pt: 'Cancelar a conexão',
    ja: '接続を中止',
    zh: '中止连接',
  },
} satisfies MessageRows
