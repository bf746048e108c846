import { Advice } from '@/base/failures'
import type { OrvexInstrument } from '../objects/orvex-instrument'
import { advise } from '../stores/connection/advice'

/** Before anything is changed: a serial line doesn't tell when its cable is moved to another instrument. */
export async function requireSameInstrument(instrument: OrvexInstrument): Promise<void> {
  const ask = () => instrument.readSerialNumber().catch(() => undefined)
  // Twice: a lost or damaged answer tells nothing, nor does a late one to the command before.
  const serialNumber = (await ask()) || (await ask())
  if (serialNumber === instrument.serialNumber) return
  throw new Advice(serialNumber ? advise('otherInstrument', { serialNumber }) : advise('unknownInstrument'))
}
