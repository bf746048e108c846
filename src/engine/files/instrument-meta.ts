import { settings } from '@/base/settings'

/** How a model is presented to the user. */
export interface InstrumentMeta {
  /** Picture among the application's resources, as is the 3D model. */
  readonly image2d: string
  readonly image3d: string
  readonly productUrl: string
  readonly supportUrl: string
  /** One line that names the model. */
  readonly shortDescription: string
}

function describe(picture: string, shortDescription: string): InstrumentMeta {
  return {
    image2d: `instruments/png/${picture}.png`,
    image3d: 'instruments/models/default.glb',
    productUrl: settings.productUrl,
    supportUrl: settings.supportUrl,
    shortDescription,
  }
}

export const genericMeta = describe('default', 'A generic Tavrel instrument')

/** By the name of the model's picture, but for the first-generation Pellix, which has none of its own. */
export const instrumentMetas = {
  Ondrel2CM2000: describe('Ondrel2CM2000', 'Tavrel 2 MHz Ondrel Current Meter'),
  Ondrel2DW2000: describe('Ondrel2DW2000', 'Tavrel 2 MHz Ondrel Deep Water Current Meter'),
  Ondrel2Profiler400: describe('Ondrel2Profiler400', 'Tavrel 400 kHz Ondrel Profiler'),
  Ondrel2Profiler600: describe('Ondrel2Profiler600', 'Tavrel 600 kHz Ondrel Profiler'),
  Ondrel2Profiler1000: describe('Ondrel2Profiler1000', 'Tavrel 1 MHz Ondrel Profiler'),
  Ondrel2Profiler2000: describe('Ondrel2Profiler2000', 'Tavrel 2 MHz Ondrel Current Profiler'),
  Ondrel2ZCell400: describe('Ondrel2ZCell400', 'Tavrel 400 kHz Ondrel Z-Cell Current Profiler'),
  Ondrel2ZCell600: describe('Ondrel2ZCell600', 'Tavrel 600 kHz Ondrel Z-Cell Current Profiler'),
  Ondrel2ZCell1000: describe('Ondrel2ZCell1000', 'Tavrel 1 MHz Ondrel Z-Cell Current Profiler'),
  Welm2400: describe('Welm2400', 'Tavrel 400 kHz Welm Acoustic Wave and Current Profiler'),
  Welm2600: describe('Welm2600', 'Tavrel 600 kHz Welm Acoustic Wave and Current Profiler'),
  Welm21000: describe('Welm21000', 'Tavrel 1 MHz Welm Acoustic Wave and Current Profiler'),
  HorizontalProfiler2D400: describe('HorizontalProfiler2D400', 'Tavrel 400 kHz 2D Horizontal Profiler'),
  HorizontalProfiler2D1000: describe('HorizontalProfiler2D1000', 'Tavrel 1 MHz 2D Horizontal Profiler'),
  Veyra55: describe('Veyra55', 'Tavrel 55 kHz Veyra Series Current Profiler'),
  Veyra100: describe('Veyra100', 'Tavrel 100 kHz Veyra Series Current Profiler'),
  Veyra100DW: describe('Veyra100DW', 'Tavrel 100 kHz Veyra Series Deep Water Current Profiler'),
  Veyra100LADCP: describe('Veyra100LADCP', 'Tavrel 100 kHz Veyra Series LADCP Current Profiler'),
  Veyra250: describe('Veyra250', 'Tavrel 250 kHz Veyra Series Current Profiler'),
  Veyra500: describe('Veyra500', 'Tavrel 500 kHz Veyra Series Current Profiler'),
  Veyra500DW: describe('Veyra500DW', 'Tavrel 500 kHz Veyra Series Deep Water Current Profiler'),
  Veyra1000: describe('Veyra1000', 'Tavrel 1 MHz Veyra Series Current Profiler'),
  Veyra1000DW: describe('Veyra1000DW', 'Tavrel 1 MHz Veyra Series Deep Water Current Profiler'),
  Pellix: describe('default', 'Tavrel Pellix Current Meter'),
  Pellix2: describe('Pellix2', 'Tavrel Pellix Current Meter'),
  Pellix2DW: describe('Pellix2DW', 'Tavrel Pellix Deep Water Current Meter'),
} as const
