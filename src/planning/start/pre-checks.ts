import type { confirmDialog } from '@/components/confirm-dialog'
import type { Translate } from '@/i18n/messages'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { readHardIron, readPressureOffset } from '@/instruments/objects/read-outs'
import { hasWavePlan } from '@/instruments/planning-types/predicates'
import type { Deployment } from '../document/deployment'

/** The user, as far as the checks deal with him. Each answer is true for the button that agrees. */
export interface Questions {
  t: Translate
  confirm: typeof confirmDialog
  confirmWavesDepth(): Promise<boolean>
  testImpedance(instrument: OrvexInstrument): Promise<boolean>
  confirmDeploymentSummary(): Promise<boolean>
}

/** True lets the start go on. A check may read from the instrument, and never writes to it. */
type PreCheck = (instrument: OrvexInstrument, plan: Deployment, user: Questions) => Promise<boolean>

/** In V: more than any battery gives. */
const highestBatteryVoltage = 15
/** In dBar: the air alone weighs about 10. */
const leastPressureOffset = 9
const ctSensorBaudRate = 9600

/** In the order in which they are made. */
export const preChecks: readonly PreCheck[] = [
  checkExternalPower,
  (_instrument, _plan, user) => user.confirmWavesDepth(),
  checkCtSensor,
  checkPressureOffset,
  checkPressureReading,
  checkCompassOffsets,
  checkInductiveModem,
  (_instrument, _plan, user) => user.confirmDeploymentSummary(),
]

async function checkExternalPower({ config }: OrvexInstrument, _plan: Deployment, user: Questions) {
  const { rawPowerVolt: batteryVoltage = 0 } = (config.value.voltsAndCurrents ?? {}) as { rawPowerVolt?: number }
  return batteryVoltage <= highestBatteryVoltage || askYesOrNo(user, 'confirmExternalPowerSource', { batteryVoltage })
}

async function checkCtSensor({ config }: OrvexInstrument, plan: Deployment, user: Questions) {
  const { digitalInput, digitalInputType } = plan.context.instrument
  if (!digitalInput.value || digitalInputType.value !== 'MicroCAT') return true
  if (!(await ask(user, 'setCTSensorConfiguration', 'ok', 'cancel'))) return false
  const { baudRate } = (config.value.instrument ?? {}) as { baudRate?: number }
  return baudRate === ctSensorBaudRate || refuse(user, 'setCTSensorBaudRate')
}

async function checkPressureOffset(instrument: OrvexInstrument, plan: Deployment, user: Questions) {
  const offset = (await readPressureOffset(instrument)) ?? 0
  if (Math.abs(offset) >= leastPressureOffset) return true
  if (hasWavePlan(plan.context.application)) return refuse(user, 'missingPressureOffset')
  return passesWithNo(user, 'setPressureOffsetOrContinue')
}

async function checkPressureReading(instrument: OrvexInstrument, _plan: Deployment, user: Questions) {
  const offset = (await readPressureOffset(instrument)) ?? 0
  const { pressure = offset } = ((await instrument.readAbsolutePressure()) ?? {}) as { pressure?: number }
  const pressureReading = (pressure - offset).toFixed(2).replace('-0.00', '0.00')
  return passesWithNo(user, 'adjustPressureOffset', { pressureReading })
}

async function checkCompassOffsets(instrument: OrvexInstrument, _plan: Deployment, user: Questions) {
  const { hardIronX = 0, hardIronY = 0, hardIronZ = 0 } = (await readHardIron(instrument)) ?? {}
  return passesWithNo(user, 'carryOutCompassCalibration', { hardIronX, hardIronY, hardIronZ })
}

async function checkInductiveModem(instrument: OrvexInstrument, plan: Deployment, user: Questions) {
  return !plan.context.instrument.modem.enable.value || user.testImpedance(instrument)
}

type Values = Record<string, unknown>

function askYesOrNo(user: Questions, key: string, values?: Values) {
  return ask(user, key, 'yes', 'no', values)
}

/** Yes means "I will see to that first". Neither Escape nor a hasty Enter may count as the No that goes on. */
async function passesWithNo(user: Questions, key: string, values?: Values) {
  return !(await ask(user, key, 'yes', 'no', values, { isPersistent: true, isOkSafe: true }))
}

/** Says why the start ends; there is nothing to choose. */
async function refuse(user: Questions, key: string) {
  await ask(user, key, 'ok')
  return false
}

function ask(
  { t, confirm }: Questions,
  key: string,
  okKey: string,
  cancelKey?: string,
  values: Values = {},
  manner?: Parameters<typeof confirm>[4],
) {
  const say = (name: string) => t(`planningContent.${name}`, values)
  return confirm(say('confirm'), say(key), say(okKey), cancelKey ? say(cancelKey) : '', manner)
}
