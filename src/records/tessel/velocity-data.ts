import { all, bytes, exportOnly, i16, inert, record, u16, u8, value, type Doc, type View } from '@/records/kit'
import { TesselStruct } from './tessel-struct'

const cellOffset = 30
// A velocity of two bytes and an amplitude of one.
const bytesPerCell = 3

/** Single cells of a velocity structure: the velocities of beam 1, beam 2 and so on, then the amplitudes likewise. */
export class TesselVelocityBase extends TesselStruct {
  numBeams: number

  constructor(bytes: Uint8Array, numBeams = 3) {
    super(bytes)
    this.numBeams = numBeams
  }

  get numCells(): number {
    return Math.max(Math.floor((this.rawData.length - cellOffset) / (bytesPerCell * this.numBeams)), 0)
  }

  /** Beams and cells count from 1. */
  getVelocityCell(beam: number, cell: number): number {
    const position = cellOffset + 2 * this.#cellIndex(beam, cell)
    return this._dataView.getUint16(position, true)
  }

  getAmplitudeCell(beam: number, cell: number): number {
    const position = cellOffset + 2 * this.numBeams * this.numCells + this.#cellIndex(beam, cell)
    return this._dataView.getUint8(position)
  }

  #cellIndex(beam: number, cell: number): number {
    if (beam > this.numBeams) throw new RangeError('Beam number exceed number or beams')
    if (cell > this.numCells) throw new RangeError('Cell number exceed number or beams')
    if (beam < 1 || cell < 1) throw new RangeError(`There is no cell ${cell} of beam ${beam}: both count from 1`)
    return (beam - 1) * this.numCells + cell - 1
  }
}

// A byte that is no such number reads up to its first other digit, or as NaN.
const decimalDigits = (offset: number, doc: Doc) => u8(offset, doc, raw => parseInt(raw.toString(16), 10))

const angle = (offset: number, doc: Doc) => u16(offset, doc, raw => (raw * 3600) / 65535 / 10)

const pressureSum = '(Pressure = 65536×PressureMSB + PressureLSW)'

const otherCells = '...repeated for cells 2 through n'
const beamCells = (unit: string, components: string[]) => components.flatMap(component => [`${component} (${unit})`, otherCells])

/** One measurement in the binary stream of a first-generation instrument; recorded files never give it. */
export class VelocityData extends record(
  TesselVelocityBase,
  {
    minute: decimalDigits(0, all('Minutes')),
    second: decimalDigits(1, all('Seconds')),
    day: decimalDigits(2, all('Day')),
    hour: decimalDigits(3, all('Hour')),
    year: decimalDigits(4, all('Year')),
    month: decimalDigits(5, all('Month')),
    errorCode: u16(6, all('Error code')),
    anaIn1: i16(8, all('Analog input 1')),
    battery: u16(10, all('Battery voltage'), raw => raw / 10),
    // One word holds either of these two.
    anaIn2: i16(12, all('Analog input 2')),
    soundSpeed: u16(12, all('Sound speed'), raw => raw / 10),
    soundSpeedOrAnaIn2: inert(all('speed of sound (0.1 m/s) or analog input 2')),
    heading: angle(14, all('Compass heading (0.1°)')),
    pitch: angle(16, all('Compass pitch (0.1°)')),
    roll: angle(18, all('Compass roll (0.1°)')),
    pressure: exportOnly(value(({ _dataView: view }: View) => view.getUint8(20) * 65536 + view.getUint16(22, true), all('Pressure (0.001 dbar)'), 'RawBytes')),
    pressureMSB: inert(all(`pressure MSB (0.001 dbar) ${pressureSum}`), 'RawBytes'),
    pressureLWS: inert(all(`pressure LSW (0.001 dbar) ${pressureSum}`), 'RawBytes'),
    status: u8(21, all('Status code')),
    temperature: u8(24, all('Temperature (0.01 °C)'), raw => raw / 10),
    rawCellData: exportOnly(
      bytes(
        cellOffset,
        undefined,
        all([
          ...beamCells('mm/s', ['velocity cell 1, beam1 or X or East', 'velocity cell 1, beam2 or Y or North', 'velocity cell 1, beam3 or Z or Up']),
          ...beamCells('counts', ['amplitude cell 1, beam1', 'amplitude cell 1, beam2', 'amplitude cell 1, beam3']),
          'fill byte if number of cells mod 2 is not equal to 0',
        ]),
      ),
    ),
  },
  { className: 'VelocityData', idLabels: { 33: 'Velocity' } },
) {}
