/*
 * Works out name, heads and picture for an instrument's card. The table adds the second head, and
 * mostly a picture of both, where model and reported head fit together.
 */
import type { Instrument } from '@/instruments/objects/class-lookup'

interface TwoHeads {
  model: string
  headId: string
  secondHeadId: string
  picture?: string
}

/** Instruments that carry a second head, which they don't report. */
const withTwoHeads: TwoHeads[] = [
  { model: 'Ondrel Profiler', headId: 'S1VP', secondHeadId: 'S1SP', picture: 'Ondrel2Profiler1000BothHeads' },
  { model: 'Ondrel Profiler', headId: 'S2VP', secondHeadId: 'S2SP', picture: 'Ondrel2Profiler2000BothHeads' },
  { model: 'Horizontal Profiler', headId: 'S1SH', secondHeadId: 'S1VH', picture: 'HorizontalProfiler2D1000BothHeads' },
  { model: 'Welm600', headId: 'S6VP', secondHeadId: 'S6PW' },
]

interface InstrumentCard {
  name: string
  heads: string
  picture: string
}

/**
 * Both parts must match: "Ondrel Profiler 1 MHz" with `S1VP` gives "S1VP | S1SP" and the picture
 * of both heads, while with `S1XX` it keeps its single head and own picture. A pair without a
 * picture, as for `Welm600`, also falls back to the instrument's own.
 */
export function describeInstrument(instrument: Pick<Instrument, 'id' | 'type' | 'headId' | 'meta'>): InstrumentCard {
  const { id, type, headId = '', meta } = instrument
  const special = withTwoHeads.find(({ model, headId: head }) => head === headId && id.includes(model))
  return {
    name: type.includes('2') ? `${id} Gen2` : id,
    heads: special ? `${headId} | ${special.secondHeadId}` : headId,
    picture: special?.picture ? `instruments/png/${special.picture}.png` : meta.image2d,
  }
}
