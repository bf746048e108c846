import { defineTvMessages } from '../messages'

export const chartMessages = defineTvMessages({
  'chartsDashboard.axisRange': { en: 'Axis range', es: 'Rango del eje', ja: '軸の範囲', pt: 'Intervalo do eixo', zh: '坐标轴范围' },
  'chartsDashboard.chartOptions': { en: 'Chart options', es: 'Opciones de los gráficos', ja: 'グラフのオプション', pt: 'Opções dos gráficos', zh: '图表选项' },
  'chartsDashboard.continueDataStream': { en: 'Continue data stream', es: 'Continuar el flujo de datos', ja: 'データストリームを再開', pt: 'Continuar o fluxo de dados', zh: '继续数据流' },
  'chartsDashboard.pauseDataStream': { en: 'Pause data stream', es: 'Pausar el flujo de datos', ja: 'データストリームを一時停止', pt: 'Pausar o fluxo de dados', zh: '暂停数据流' },
  'chartsDashboard.redrawAllCharts': { en: 'Redraw all charts', es: 'Redibujar todos los gráficos', ja: 'すべてのグラフを再描画', pt: 'Redesenhar todos os gráficos', zh: '重绘所有图表' },
  'chartsDashboard.startStreamRecording': { en: 'Start stream recording', es: 'Iniciar la grabación del flujo', ja: 'ストリームの記録を開始', pt: 'Iniciar a gravação do fluxo', zh: '开始记录数据流' },
  'chartsDashboard.stopDataStream': { en: 'Stop data stream', es: 'Detener el flujo de datos', ja: 'データストリームを停止', pt: 'Parar o fluxo de dados', zh: '停止数据流' },
  'chartsDashboard.stopStreamRecording': { en: 'Stop stream recording', es: 'Detener la grabación del flujo', ja: 'ストリームの記録を停止', pt: 'Parar a gravação do fluxo', zh: '停止记录数据流' },
  'chartSettings.generalSettings': { en: 'General settings', es: 'Ajustes generales', ja: '一般設定', pt: 'Configurações gerais', zh: '常规设置' },
  'chartSettings.hideMask': { en: 'Hide mask', es: 'Ocultar máscara', ja: 'マスクを非表示', pt: 'Ocultar máscara', zh: '隐藏掩码' },
  'chartSettings.showMask': { en: 'Show mask', es: 'Mostrar máscara', ja: 'マスクを表示', pt: 'Mostrar máscara', zh: '显示掩码' },
  'chartSettings.ranges': { en: 'Ranges', es: 'Rangos', ja: '範囲', pt: 'Intervalos', zh: '范围' },
  'chartSettings.historyLength': { en: 'History Length', es: 'Duración del historial', ja: '履歴の長さ', pt: 'Duração do histórico', zh: '历史长度' },
  'chartSettings.resetChart': { en: 'Reset chart', es: 'Restablecer el gráfico', ja: 'グラフをリセット', pt: 'Redefinir o gráfico', zh: '重置图表' },
  'chartSettings.settings': { en: 'Chart settings', es: 'Ajustes del gráfico', ja: 'グラフの設定', pt: 'Configurações do gráfico', zh: '图表设置' },
  'colorBar.resetValues': { en: 'Reset values', es: 'Restablecer valores', ja: '値をリセット', pt: 'Redefinir valores', zh: '重置数值' },
  'colorBar.rightClickToEdit': {
    en: 'Right click on colorbar to edit',
    es: 'Haga clic derecho en la barra de colores para editarla',
    ja: 'カラーバーを右クリックして編集',
    pt: 'Clique com o botão direito na barra de cores para editar',
    zh: '右键单击色标进行编辑',
  },
  'colorBar.max': { en: 'Max', es: 'Máx.', ja: '最大', pt: 'Máx.', zh: '最大' },
  'colorBar.min': { en: 'Min', es: 'Mín.', ja: '最小', pt: 'Mín.', zh: '最小' },
})
