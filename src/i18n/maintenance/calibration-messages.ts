import { useI18n } from 'vue-i18n'
import { defineMessages, type Translate } from '../messages'
import { compassMessages } from './compass-messages'

/** Everything that the calibration page shows. */
export const calibrationMessages = defineMessages({
  calibration: { en: 'Calibration', de: 'Kalibrierung', fr: 'Étalonnage', es: 'Calibración', pt: 'Calibração', ja: '校正', zh: '校准' },
  'pressureOffset.pressureOffsetLabel': {
    en: 'Pressure offset',
    de: 'Druckoffset',
    fr: 'Décalage de pression',
    es: 'Desfase de presión',
    pt: 'Offset de pressão',
    ja: '圧力オフセット',
    zh: '压力偏移',
  },
  'pressureOffset.setPressureDescription': {
    en: 'Set the pressure offset to compensate for atmospheric pressure. See the Help article for details.',
    de: 'Stellen Sie den Druckoffset ein, um den Luftdruck auszugleichen. Einzelheiten stehen im Hilfeartikel.',
    fr: 'Réglez le décalage de pression pour compenser la pression atmosphérique. Consultez l’article d’aide pour en savoir plus.',
    es: 'Ajuste el desfase de presión para compensar la presión atmosférica. Consulte el artículo de ayuda para más detalles.',
    pt: 'Defina o offset de pressão para compensar a pressão atmosférica. Consulte o artigo de ajuda para mais detalhes.',
    ja: '大気圧を補正するための圧力オフセットを設定します。詳しくはヘルプ記事をご覧ください。',
    zh: '设置压力偏移以补偿大气压。详情请参阅帮助文章。',
  },
  'pressureOffset.mustBeConnected': {
    en: 'You must be connected to an instrument to enable this function.',
    de: 'Für diese Funktion muss ein Gerät verbunden sein.',
    fr: 'Vous devez être connecté à un instrument pour utiliser cette fonction.',
    es: 'Debe estar conectado a un instrumento para usar esta función.',
    pt: 'É preciso estar conectado a um instrumento para usar esta função.',
    ja: 'この機能を使うには機器に接続する必要があります。',
    zh: '必须连接仪器才能使用此功能。',
  },
  'pressureOffset.notWhileStreaming': {
    en: 'The instrument is sending data. Stop the compass calibration or the diagnostics first.',
    de: 'Das Gerät sendet Daten. Beenden Sie zuerst die Kompasskalibrierung oder die Diagnose.',
    fr: 'L’instrument envoie des données. Arrêtez d’abord l’étalonnage du compas ou le diagnostic.',
    es: 'El instrumento está enviando datos. Detenga primero la calibración de la brújula o el diagnóstico.',
    pt: 'O instrumento está enviando dados. Pare primeiro a calibração da bússola ou o diagnóstico.',
    ja: '機器がデータを送信中です。先にコンパス校正または診断を停止してください。',
    zh: '仪器正在发送数据。请先停止罗盘校准或诊断。',
  },
  'pressureOffset.offset': { en: 'Offset (dBar)', de: 'Offset (dBar)', fr: 'Décalage (dBar)', es: 'Desfase (dBar)', pt: 'Offset (dBar)', ja: 'オフセット (dBar)', zh: '偏移 (dBar)' },
  'pressureOffset.zeroPressure': {
    en: 'Set zero pressure',
    de: 'Druck auf null setzen',
    fr: 'Mettre la pression à zéro',
    es: 'Poner la presión a cero',
    pt: 'Zerar a pressão',
    ja: '圧力をゼロに設定',
    zh: '将压力设为零',
  },
  'pressureOffset.toolTipZeroPressure': {
    en: 'Sets the pressure offset to the current absolute pressure reading from the instrument',
    de: 'Setzt den Druckoffset auf den Absolutdruck, den das Gerät gerade misst',
    fr: 'Règle le décalage de pression sur la pression absolue que l’instrument mesure actuellement',
    es: 'Ajusta el desfase de presión a la lectura actual de presión absoluta del instrumento',
    pt: 'Define o offset de pressão como a leitura atual de pressão absoluta do instrumento',
    ja: '機器が現在測定している絶対圧を圧力オフセットに設定します',
    zh: '将压力偏移设为仪器当前的绝对压力读数',
  },
  'pressureOffset.connect': { en: 'Connect', de: 'Verbinden', fr: 'Connecter', es: 'Conectar', pt: 'Conectar', ja: '接続', zh: '连接' },
  'pressureOffset.setOffset': { en: 'Set offset', de: 'Offset setzen', fr: 'Régler le décalage', es: 'Ajustar desfase', pt: 'Definir offset', ja: 'オフセットを設定', zh: '设置偏移' },
  ...compassMessages,
})

/** `const { t } = useCalibrationI18n()` in a component's set-up. */
export const useCalibrationI18n = () => useI18n({ useScope: 'local', messages: calibrationMessages })

/** The same for keys of the group `compassCalibration`. */
export function useCompassI18n(): Translate {
  const { t } = useCalibrationI18n()
  return (key, named = {}) => t(`compassCalibration.${key}`, named)
}
