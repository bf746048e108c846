import { useI18n } from 'vue-i18n'
import { viewerMessages as live } from '../live/viewer-messages'
import { defineMessages } from '../messages'
import { probeCheckMessages } from './probe-check-messages'
import { spectrumMessages } from './spectrum-messages'

export const diagnosticsMessages = defineMessages({
  ...spectrumMessages,
  ...probeCheckMessages,
  diagnostics: { en: 'Diagnostics', de: 'Diagnose', fr: 'Diagnostic', es: 'Diagnóstico', pt: 'Diagnóstico', ja: '診断', zh: '诊断' },
  resetsCalibration: {
    en: 'This can also reset the compass calibration and the pressure offset. Check both before you deploy.',
    de: 'Dabei können auch die Kompasskalibrierung und der Druck-Offset zurückgesetzt werden. Prüfen Sie beide vor dem Einsatz.',
    fr: 'Cela peut aussi réinitialiser l’étalonnage du compas et le décalage de pression. Vérifiez-les avant le déploiement.',
    es: 'Esto también puede restablecer la calibración de la brújula y el offset de presión. Compruebe ambos antes del despliegue.',
    pt: 'Isso também pode redefinir a calibração da bússola e o offset de pressão. Verifique ambos antes da implantação.',
    ja: 'コンパス校正と圧力オフセットもリセットされることがあります。設置の前に両方を確認してください。',
    zh: '这也可能重置罗盘校准和压力偏移。布放前请检查这两项。',
  },
  requireInstrument: {
    en: 'A connected instrument is required to view diagnostics data.',
    de: 'Für Diagnosedaten muss ein Gerät verbunden sein.',
    fr: 'Un instrument doit être connecté pour voir les données de diagnostic.',
    es: 'Se necesita un instrumento conectado para ver los datos de diagnóstico.',
    pt: 'É necessário um instrumento conectado para ver os dados de diagnóstico.',
    ja: '診断データを表示するには機器を接続してください。',
    zh: '查看诊断数据需要连接仪器。',
  },
  'missingDiagnostics.missingViewer': {
    en: 'Missing diagnostics viewer',
    de: 'Keine Diagnoseansicht',
    fr: 'Aucune vue de diagnostic',
    es: 'No hay visor de diagnóstico',
    pt: 'Sem visualizador de diagnóstico',
    ja: '診断ビューアーがありません',
    zh: '缺少诊断查看器',
  },
  'missingDiagnostics.doesNotHaveViewer': {
    en: 'This instrument type: { instrumentType } does not have a data diagnostics viewer',
    de: 'Für den Gerätetyp { instrumentType } gibt es keine Diagnoseansicht',
    fr: 'Le type d’instrument { instrumentType } n’a pas de vue de diagnostic',
    es: 'El tipo de instrumento { instrumentType } no tiene visor de diagnóstico',
    pt: 'O tipo de instrumento { instrumentType } não tem visualizador de diagnóstico',
    ja: '機器タイプ { instrumentType } には診断ビューアーがありません',
    zh: '仪器类型 { instrumentType } 没有诊断数据查看器',
  },
  'settingsToolbar.redraw': live['DfCommon.Sensor.redrawDashboard'],
  'settingsToolbar.cannotRedraw': {
    en: "Can't redraw while data stream is paused",
    de: 'Solange der Datenstrom angehalten ist, lässt sich nicht neu zeichnen',
    fr: 'Impossible de redessiner tant que le flux est en pause',
    es: 'No se puede redibujar mientras el flujo está en pausa',
    pt: 'Não é possível redesenhar com o fluxo em pausa',
    ja: 'データストリームの一時停止中は再描画できません',
    zh: '数据流暂停时无法重绘',
  },
  'settingsToolbar.pause': { ...live['DfCommon.tooltips.pauseCharts'], en: 'Pause charts' },
  'settingsToolbar.continue': live['DfCommon.tooltips.continueUpdatingCharts'],
  'settingsToolbar.stop': { ...live['DfCommon.tooltips.stopAndReturnCommandMode'], en: 'Stop and return to command mode' },
  'Logger.instrumentTimeUnavailable': live['common.instrumentTimeUnavailable'],
  'Logger.failedToStartRecording': { ...live['Logger.failedToStartRecording'], en: 'Failed to start recording' },
  'Logger.failedToStart': {
    en: 'Failed to start streaming spectrum data',
    de: 'Die Übertragung der Spektrumdaten konnte nicht gestartet werden',
    fr: 'Échec du démarrage du flux de données de spectre',
    es: 'No se pudo iniciar la transmisión de datos de espectro',
    pt: 'Falha ao iniciar a transmissão de dados de espectro',
    ja: 'スペクトルデータの受信を開始できませんでした',
    zh: '无法开始传输频谱数据',
  },
  'Logger.failedToStop': {
    en: 'Failed to stop streaming spectrum data',
    de: 'Die Übertragung der Spektrumdaten konnte nicht gestoppt werden',
    fr: 'Échec de l’arrêt du flux de données de spectre',
    es: 'No se pudo detener la transmisión de datos de espectro',
    pt: 'Falha ao parar a transmissão de dados de espectro',
    ja: 'スペクトルデータの受信を停止できませんでした',
    zh: '无法停止传输频谱数据',
  },
  'Logger.couldNotUpdateDashboard': { ...live['Logger.failedUpdatePlotData'], en: 'Could not update dashboard data' },
  'Logger.couldNotLoadSpectrum': {
    en: 'Could not load and start spectrum data stream',
    de: 'Die Spektrumdaten konnten nicht geladen und gestartet werden',
    fr: 'Impossible de charger et de démarrer le flux de données de spectre',
    es: 'No se pudo cargar e iniciar el flujo de datos de espectro',
    pt: 'Não foi possível carregar e iniciar o fluxo de dados de espectro',
    ja: 'スペクトルデータを読み込んで開始できませんでした',
    zh: '无法加载并启动频谱数据流',
  },
  'Logger.failedToUpdateData': {
    en: 'Failed to update data',
    de: 'Die Daten konnten nicht aktualisiert werden',
    fr: 'Échec de la mise à jour des données',
    es: 'No se pudieron actualizar los datos',
    pt: 'Falha ao atualizar os dados',
    ja: 'データを更新できませんでした',
    zh: '无法更新数据',
  },
})

/** `const { t } = useDiagnosticsMessages()` in a component's set-up. */
export const useDiagnosticsMessages = () => useI18n({ useScope: 'local', messages: diagnosticsMessages })
