import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { LookingDirection } from '@/instruments/planning-types/enumerations'
import type { Deployment } from '../document/deployment'
import { writeDeploymentFile } from '../store/deployment-file'
import { getConfigurationCommands } from './configuration-commands'
import { synchronizeClock } from './instrument-clock'
import type { InstrumentConfiguration } from './instrument-configuration'
import { checkDeployFileName, makePlanFileName, uploadDeployFile } from './recorder-files'

interface WriteOptions {
  /** Also puts the deployment file into the recorder. */
  withDeployFile: boolean
  onClockSet(time: Date): void
}

/** Writes a plan to the instrument and stores it there. The first failure ends it; what was sent before stays sent. */
export async function writeDeployment(
  instrument: OrvexInstrument,
  document: Deployment,
  planned: InstrumentConfiguration,
  { withDeployFile, onClockSet }: WriteOptions,
): Promise<void> {
  const countsFiles = instrument.type !== 'pellix2'
  const fileCount = countsFiles ? await instrument.getFileCount() : 0
  const filename = makePlanFileName(instrument, fileCount, document.name.value)
  const configuration = { ...planned, plan: { ...planned.plan, filename } }
  // All that the application can refuse itself is refused here, while the instrument still has its old plan.
  const commands = getConfigurationCommands(configuration, instrument)
  if (withDeployFile) checkDeployFileName(filename, instrument)

  if (document.syncClock.value) onClockSet(await synchronizeClock(instrument, document.useUTC.value))
  await instrument.setDefault()
  if (countsFiles) await instrument.incrementFileCount()
  if (withDeployFile) await uploadDeployFile(filename, await writeDeploymentFile(document, commands), instrument)
  await instrument.configure(configuration, false)
  if (document.customCommands.value !== '') {
    const failure = await instrument.runScript(document.customCommands.value)
    if (failure) throw failure
  }
  await instrument.saveSettings()
  await setInstrumentOrientation(instrument, document)
}

/** The current meter with this head lies on its side when it looks sideways. */
export async function setInstrumentOrientation(instrument: OrvexInstrument, { context }: Deployment): Promise<void> {
  const isLying =
    context.instrument.type.value === 'ondrel2' &&
    context.instrument.headId.value === 'S2VC' &&
    context.environment.orientation.value === LookingDirection.SideLooking
  const orientation = isLying ? 'AUTOXUPDOWN' : 'AUTOZUPDOWN'
  await instrument.executeCommand(instrument.protocol.setInstrument({ orientation }))
  await instrument.saveInstrumentSettings()
}
