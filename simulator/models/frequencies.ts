/** What an instrument's frequency (kHz) decides: its range, its cells, and the limits of both. */
const ranges: Record<number, { range: number; cell: number; smallest: number; largest: number; blanking: number }> = {
  55: { range: 1000, cell: 20, smallest: 5, largest: 40, blanking: 2 },
  100: { range: 350, cell: 10, smallest: 4, largest: 20, blanking: 2 },
  250: { range: 200, cell: 5, smallest: 1, largest: 10, blanking: 1 },
  400: { range: 90, cell: 2, smallest: 1, largest: 8, blanking: 0.5 },
  500: { range: 70, cell: 2, smallest: 0.5, largest: 5, blanking: 0.5 },
  600: { range: 50, cell: 2, smallest: 0.5, largest: 4, blanking: 0.5 },
  1000: { range: 30, cell: 1, smallest: 0.2, largest: 4, blanking: 0.4 },
  2000: { range: 12, cell: 0.5, smallest: 0.1, largest: 2, blanking: 0.1 },
}

/** Mean power in mW with the factory's settings. It stays the same whatever is set. */
const power: Record<number, number> = { 55: 980, 100: 310, 250: 86, 400: 21, 500: 24, 600: 14.5, 1000: 7.6, 2000: 4.7 }

export function byFrequency(kiloHertz: number): string {
  const { range, cell, smallest, largest, blanking } = ranges[kiloHertz]
  const cells = `CS=${cell}([${smallest};${largest}]) BD=${blanking}([0.1;${range / 2}])`
  // The altimeter hears the surface from further off than the beams hear the water.
  const altimeter = `ALTISTART=0.5([0.1;${range}]) ALTIEND=${range}([1;${2 * range}])`
  return `
PLAN FREQ=${kiloHertz}(${kiloHertz})
MISC AVGPR=([${smallest};${range}]) BURSTPR=([${smallest};${range}]) BURSTHRPR=([0.2;${Math.min(range, 8)}])
BEAMCFG FREQ=${kiloHertz} BW=${kiloHertz / 4}
BOARDSENS HF=${kiloHertz}
GETPWR PLAN=${power[kiloHertz]} AVG=${power[kiloHertz]} TOTAL=${power[kiloHertz]}
AVG ${cells} ${altimeter}
BURST ${cells} ${altimeter}
`
}
