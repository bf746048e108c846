import { basic, block, list, record, u16 } from '@/records/kit'
import { DF3Data } from '@/records/orvex/df3-data'

interface Echogram {
  readonly numberOfCells: number
  readonly blanking: number
  readonly cellSize: number
}

const cells = (r: Echogram) => r.numberOfCells

/** The echo's amplitude by distance. The samples are there whatever the configuration says. */
export class EchosounderDataV3 extends record(
  DF3Data,
  {
    numberOfCells: u16(30, basic('Number of echosounder cells', { name: 'nCells' })),
    // The same two bytes as the ambiguity velocity, which means nothing in this record.
    echosounderFrequency: u16(52, basic('Echosounder frequency', { unit: 'Hz' }), raw => raw * 100),
    echosounderData: block(
      (r: Echogram) => 2 * cells(r),
      list(
        'i16',
        cells,
        basic(['Echosounder amplitude Data', 'Each increment of the stored value represents 0.01 dB.'], {
          unit: 'dB',
          storage: (r: Echogram) => ({ dimensions: ['time', 'cell'], attributes: { lastDimStartStepCount: [r.blanking, r.cellSize, cells(r)] } }),
        }),
        { scale: 0.01 },
      ),
    ),
  },
  { className: 'EchosounderDataV3', idLabels: { 28: 'Echo Sounder' } },
) {}
