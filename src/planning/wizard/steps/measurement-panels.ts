/*
 * Builds the panels in which the chosen measurements are set up. The list begins with one panel
 * for currents, in its high-resolution, burst or average form, and adds waves, wave processing and
 * echo sounder in that order, each under its own condition. The builders split their fields
 * between `tables` and `advancedTables`, and an edited row changes the plan. Several panels draw
 * on the same burst settings, so an edit in one is an edit in the other.
 */
import {
  isPellixModel,
  isWaveCapableOndrel2,
  supportsEchosounder,
  supportsHighResolution,
  supportsWaveMeasurements,
  supportsWaveProcessing,
} from '@/instruments/planning-types/predicates'
import type { BurstSettings, Deployment } from '../../document/deployment'
import { pickRows, shownAs, type Panel } from './panel'

/** A panel for each kind of measurement that was chosen and that the instrument can make. */
export function listMeasurementPanels(deployment: Deployment): Panel[] {
  const { instrument, application } = deployment.context
  const isHighResolution =
    supportsHighResolution(instrument) && (application.highResolution.value || application.highResolutionBeam5.value)
  // High resolution comes before the test for a Pellix, so it wins where both hold. A currents
  // panel is listed whatever `averageProfile` and `burstProfile` say.
  const currents = isHighResolution ? highResolutionPanel : isPellixModel(instrument) ? burstPanel : averagePanel
  const panels = [currents(deployment)]
  if (application.waveMeasurements.value && supportsWaveMeasurements(instrument)) panels.push(wavePanel(deployment))
  if (application.waveProcessing.value && supportsWaveProcessing(instrument)) panels.push(processingPanel(deployment))
  if (application.echosounder.value && supportsEchosounder(instrument)) panels.push(echoSounderPanel(deployment))
  return panels
}

/**
 * Shared by the plain burst panel and the high-resolution one. The AHRS settings have a
 * `dataFormat` of their own, which stands in the same table as that of the burst; the two need
 * different labels, since labels are the keys of the rows.
 */
export function buildBurstRows(burst: BurstSettings) {
  return {
    main: [
      ...pickRows(burst, 'blankingDistance', 'profileStart', 'profileEnd', 'continuous', 'measurementInterval'),
      ...pickRows(burst, 'duration', 'numSamples', 'samplingRate', 'velocityRange'),
    ],
    advanced: [
      ...pickRows(burst, 'cellSize', 'velocity', 'autoMeasurementLoad', 'measurementLoad', 'powerLevel'),
      ...pickRows(burst, 'coordinateSystem', 'dataFormat', 'numPings', 'bandwidthSelection'),
      ...pickRows(burst, 'samplingVolume', 'transmitLength', 'receiveLength', 'ahrs'),
      ...pickRows(burst.ahrsSettings, 'samplingRate', 'dataFormat', 'algorithm'),
    ],
  }
}

function averagePanel({ settings: { average } }: Deployment): Panel {
  const main = [
    ...pickRows(average, 'blankingDistance', 'profileStart', 'profileEnd', 'cellSize'),
    ...pickRows(average.zCellSettings, 'blankingDistance', 'cellSize'),
    ...pickRows(average, 'measurementInterval', 'averageInterval'),
  ]
  // The data format can be changed here even where the engine has locked it, and the view writes
  // the new value into the plan.
  const advanced = [
    ...pickRows(average, 'autoMeasurementLoad', 'measurementLoad', 'powerLevel', 'coordinateSystem'),
    shownAs(average.dataFormat, { readonly: false }),
  ]
  return {
    name: 'AverageSettings',
    label: 'measurementsTab.average',
    icon: 'current',
    tables: [main],
    advancedTables: [advanced],
  }
}

function highResolutionPanel({ settings: { burst, burstHR } }: Deployment): Panel {
  // These names partly come again in the burst rows, `profileStart` and `blankingDistance` among
  // them, so the two sets stay in separate tables, as do the two power levels further down.
  const own = pickRows(burstHR, 'profileStart', 'profileEnd', 'numCells', 'cellSize', 'blankingDistance', 'pulseLag')
  const { main, advanced } = buildBurstRows(burst)
  return {
    name: 'BurstHrSettings',
    label: 'context.application.highResolution',
    icon: 'doppler-water',
    tables: [own, main],
    advancedTables: [[burstHR.powerLevel], advanced],
  }
}

function burstPanel({ context, settings }: Deployment): Panel {
  const { main, advanced } = buildBurstRows(settings.burst)
  return {
    name: 'BurstSettings',
    label: context.application.echosounder.value ? 'measurementsTab.burstPellix' : 'measurementsTab.burst',
    icon: 'current',
    tables: [main],
    advancedTables: [advanced],
  }
}

/** Waves are measured by the burst. */
function wavePanel({ context, settings: { burst } }: Deployment): Panel {
  // Each of these rows is also among those of `buildBurstRows`: beside a burst or high-resolution
  // panel the same field is seen twice, and both places change it.
  return {
    name: 'WaveSettings',
    label: isWaveCapableOndrel2(context.instrument) ? 'measurementsTab.wavesPUV' : 'measurementsTab.waves',
    icon: 'wave',
    tables: [pickRows(burst, 'measurementInterval', 'samplingRate', 'numSamples')],
    advancedTables: [pickRows(burst, 'powerLevel', 'cellSize', 'autoMeasurementLoad', 'measurementLoad')],
  }
}

function processingPanel({ settings: { waveProcessing } }: Deployment): Panel {
  const bands = pickRows(waveProcessing, 'frequencyStart', 'frequencyStep', 'frequencyEnd', 'bandSeparationFrequency')
  return {
    name: 'WaveProcessingSettings',
    label: 'measurementsTab.waveProcessing',
    icon: 'fa-thin fa-waveform',
    tables: [pickRows(waveProcessing, 'mountingHeight', 'mode')],
    advancedTables: [bands],
  }
}

function echoSounderPanel({ settings: { echosounder: echo } }: Deployment): Panel {
  const advanced = [
    ...pickRows(echo, 'transmissionLenFreq1', 'powerLevel1', 'pulseCompressionFreq1', 'channelFreq1'),
    echo.rawRecordingIntervalFreq1,
  ]
  return {
    name: 'EchoSounderSettings',
    label: 'measurementsTab.echoSounder',
    icon: 'doppler',
    tables: [pickRows(echo, 'samplingRate', 'numBins', 'binSize', 'blankingDistance', 'dataFormat', 'frequency1')],
    advancedTables: [advanced],
  }
}
