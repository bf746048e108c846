import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { writeInstrumentClock } from '@/instruments/objects/write-clock'
import { LookingDirection } from '@/instruments/planning-types/enumerations'
import type { Deployment } from '../document/deployment'
import { writeDeploymentFile } from '../store/deployment-file'
import { getConfigurationCommands } from './configuration-commands'
import type { InstrumentConfiguration } from './instrument-configuration'
import { checkDeployFileName, makePlanFileName, uploadDeployFile } from './recorder-files'

interface WriteOptions {
  /** Also puts the deployment file into the recorder. */
  withDeployFile: boolean
  onClockSet(news: string): void
  /** Awaited before the first command that takes the old plan from the instrument. */
  onBegin(): Promise<void>
}

/** Writes a plan to the instrument and stores it there. The first failure ends it; what was sent before stays sent. */
export async function writeDeployment(
  instrument: OrvexInstrument,
  document: Deployment,
  planned: InstrumentConfiguration,
  { withDeployFile, onClockSet, onBegin }: WriteOptions,
): Promise<void> {
  const countsFiles = instrument.type !== 'pellix2'
  const fileCount = countsFiles ? await instrument.getFileCount() : 0
  const filename = makePlanFileName(instrument, fileCount, document.name.value)
  const configuration = { ...planned, plan: { ...planned.plan, filename } }
  // All that the application can refuse itself is refused here, while the instrument still has its old plan.
  const commands = getConfigurationCommands(configuration, instrument)
  if (withDeployFile) checkDeployFileName(filename, instrument)

  if (document.syncClock.value) onClockSet(await writeInstrumentClock(instrument, document.useUTC.value))
  await onBegin()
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

/** A current meter with this head may stand or lie. No page asks which, so it stays as it is set unless the plan knows. */
export async function setInstrumentOrientation(instrument: OrvexInstrument, { context }: Deployment): Promise<void> {
  const mayLie = context.instrument.type.value === 'ondrel2' && context.instrument.headId.value === 'S2VC'
  const isLying = mayLie && context.environment.orientation.value === LookingDirection.SideLooking
  const orientation = isLying ? 'AUTOXUPDOWN' : 'AUTOZUPDOWN'
  if (isLying || !mayLie) await instrument.executeCommand(instrument.protocol.setInstrument({ orientation }))
  await instrument.saveInstrumentSettings()
}
