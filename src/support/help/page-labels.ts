interface Rule {
  helpIndex?: string
  /** Any of them. */
  subIndex?: string[]
  labels: string[]
}

const introduction = ['index', 'overviewDeployment']
const summary = [
  'Summary_performance',
  'welm+ondrel/Summary_effectAvg',
  'ondrel/Summary_effectBurstOdl',
  'welm+ondrel/Summary_effectWaves',
  'welm+ondrel/Summary_settingsWAndO',
]
const pellixSummary = ['pellix/Summary_effectBurst', 'pellix/Summary_settingsPellix']
const connecting = [
  ...introduction,
  'Connect to Ondrel 2_howToConnectOndrel',
  'Connect to Ondrel 2_changeBatteries',
  'Connect to Ondrel 2_changeSerial',
  'Connect to Welm 2_howToConnectWelm',
  'Connect to Welm 2_howToConnectNetworkWelm',
  'Connect to Pellix 2_howToConnectPellix',
  'Connect to Pellix 2_howToConnectNetworkPellix',
]

/** The first rule that fits holds: a live view comes before the page that it stands on. */
export const helpRules: readonly Rule[] = [
  {
    helpIndex: 'dataRetrieval',
    labels: [
      'dataRetrieval',
      'pellix/dataQualityControlPellix',
      'pellix/dataFilesPellix',
      'ondrel/dataQualityControlOdl',
      'ondrel/dataFilesOdl',
      'welm/dataRetrievalWelm',
      'welm/dataQualityControlWelm',
      'welm/dataFilesWelm',
    ],
  },
  { subIndex: ['PressureOffset'], labels: ['PressureOffset'] },
  { helpIndex: 'support', labels: ['support', ...introduction] },
  { helpIndex: 'externalCTD', labels: ['externalCTD'] },
  {
    subIndex: ['Df3Velocity', 'Df3Sensor', 'Df7Velocity', 'Df7Sensor', 'Df8Velocity', 'Df8Sensor'],
    labels: [
      'velocityData',
      'liveData',
      'ondrel/dataQualityControlOdl',
      'ondrel/whyZeroVelocity',
      'welm/dataQualityControlWelm',
      'welm/whyZeroWelm',
      'chartInteraction',
      'welm+ondrel/functionTestBeams',
      'welm+ondrel/functionTestSensors',
    ],
  },
  { subIndex: ['CompassCalibration'], labels: ['CompassCalibration', 'CompassProcedure', 'qualityCalibration'] },
  { subIndex: ['ClockSettings'], labels: ['ClockSettings'] },
  {
    subIndex: ['hardware'],
    labels: [
      'instrument',
      'battery',
      'ondrel/modem',
      ...summary,
      'pellix/externalSensorPellix',
      ...pellixSummary,
      'planAndDeploy',
    ],
  },
  { subIndex: ['application'], labels: ['application', ...summary, ...pellixSummary, 'planAndDeploy'] },
  {
    subIndex: ['environment'],
    labels: [
      'soundVelocity',
      'salinity',
      'welm+ondrel/mountingWAndO',
      'welm+ondrel/geographyWAndO',
      'welm+ondrel/profileRange',
      'welm+ondrel/depth',
      'welm+ondrel/orientation',
      'welm/waveClimate',
      'welm/tidalRange',
      'pellix/mountingPellix',
      'pellix/geographyPellix',
      ...summary,
      ...pellixSummary,
      'planAndDeploy',
    ],
  },
  {
    subIndex: ['measurements'],
    labels: [
      'welm+ondrel/Currents (Avg)_blankingDistance',
      'welm+ondrel/Currents (Avg)_profileEnd',
      'ondrel/Currents (Avg)_cellSize',
      'ondrel/Currents (Avg)_zCellBlanking',
      'ondrel/Currents (Burst)_coordinateSystemOdl',
      'welm+ondrel/Currents (Avg)_zCellCellSize',
      'welm+ondrel/Currents (Avg)_intervals',
      'welm+ondrel/Currents (Avg)_coordinateSystem',
      'welm+ondrel/Currents (Avg)_Waves_powerLevel',
      'welm+ondrel/Currents (Avg)_measurementLoad',
      'welm+ondrel/Waves_sampleData',
      'welm+ondrel/Waves_measurementLoad',
      'welm+ondrel/Waves_cellSize',
      'welm+ondrel/Wave processing_mountingHeight',
      'welm+ondrel/Wave processing_mode',
      'welm+ondrel/Wave processing_frequencyData',
      'welm+ondrel/Wave processing_bandSeparationFrequency',
      ...summary,
      'pellix/Summary_settingsPellix',
      'planAndDeploy',
      'pellix/Currents (Burst)_measurementLoadPellix',
      'pellix/Currents (Burst)_measurementIntervalPellix',
      'pellix/Currents (Burst)_samplingRate',
      'pellix/Currents (Burst)_velocityRange',
      'pellix/Currents (Burst)_powerLevel',
      'pellix/Currents (Burst)_coordinateSystem',
      'pellix/Currents (Burst)_numberOfPings',
      'pellix/Currents (Burst)_bandwidth',
      'pellix/Currents (Burst)_transmitLength',
      'pellix/Currents (Burst)_receiveLength',
      'pellix/Currents (Burst)_extendedVelocityRange',
    ],
  },
  {
    subIndex: ['deploy'],
    labels: ['deployment', 'changeBatteries', ...summary, ...pellixSummary, 'pellix/futureDeployment', 'planAndDeploy'],
  },
  {
    subIndex: ['telemetry'],
    labels: [
      'ondrel/telemetryDataFormat',
      'welm/telemetryDataFormatWelm',
      'pellix/telemetryPellix',
      'welm+ondrel/telemetryControl',
      'welm+ondrel/waveTelemetry',
      ...summary,
      ...pellixSummary,
      'planAndDeploy',
    ],
  },
  {
    helpIndex: 'fileConversion',
    labels: ['fileConversion', 'exportConfiguration', 'content', 'dataset', 'dataFiles', 'pellix/coordinateSystem'],
  },
  { helpIndex: 'index', labels: introduction },
  { subIndex: ['uart'], labels: [...connecting, 'uart'] },
  { subIndex: ['connectNetwork'], labels: [...connecting, 'connectNetwork'] },
  { subIndex: ['connectionStats'], labels: [...introduction, 'connectionStats'] },
  { helpIndex: 'virtual', labels: [...introduction, 'virtual'] },
  {
    helpIndex: 'diagnostics',
    labels: [
      'diagnostics',
      'chartInteractionDiagnostics',
      'pellix/functionTestDistance',
      'pellix/functionTestSensorsPellix',
    ],
  },
  { helpIndex: 'maintenance', subIndex: ['Firmware', 'OrvexFirmware'], labels: ['firmware'] },
  {
    helpIndex: 'maintenance',
    subIndex: ['changeSerial'],
    labels: ['ondrel/noGroup:Connect to Ondrel 2_changeSerial', 'welm/changeSerialWelm'],
  },
  { subIndex: ['LogFiles'], labels: ['LogFiles'] },
  { subIndex: ['ResetInstrument'], labels: ['ResetInstrument'] },
  { helpIndex: 'streamingData', labels: ['streamingData'] },
  { helpIndex: 'connectionStats', labels: [...introduction, 'connectionStats'] },
  { helpIndex: 'software', labels: ['software'] },
]

/** The label entries of a page, as `parseHelpLabels` reads them. A key that the page has not set is the empty text. */
export function helpLabelsForPage(helpIndex: string, subIndex: string): string[] {
  const fits = (rule: Rule) =>
    (rule.helpIndex ?? helpIndex) === helpIndex && (rule.subIndex?.includes(subIndex) ?? true)
  return [...(helpRules.find(fits)?.labels ?? [])]
}
