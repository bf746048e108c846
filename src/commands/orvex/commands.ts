import { calibrationCommands } from './calibration'
import { controlCommands } from './control'
import { instrumentSettingsCommands } from './instrument-settings'
import { measurementCommands } from './measurement'
import { readoutCommands } from './readouts'
import { recorderCommands } from './recorder'
import { telemetryCommands } from './telemetry'

/** The stock from which the families choose: no instrument knows all of it. */
export const orvexCommands = {
  ...recorderCommands,
  ...controlCommands,
  ...calibrationCommands,
  ...readoutCommands,
  ...instrumentSettingsCommands,
  ...measurementCommands,
  ...telemetryCommands,
}
