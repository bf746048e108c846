/** The texts are shown as they are, and stored in deployment files. */
export enum BatteryPack {
  None = 'None (or external power)',
  Alkaline50 = '1 x Alkaline 50 Wh',
  /**
   * The number in the member's name is the total energy, while its text gives count and size: 2
   * packs of 50 Wh make the 100 Wh that `rows` lists for it.
   */
  Alkaline100 = '2 x Alkaline 50 Wh',
  Alkaline150 = '3 x Alkaline 50 Wh',
  Alkaline200 = '4 x Alkaline 50 Wh',
  Lithium165 = '1 x Lithium 165 Wh',
  Lithium330 = '2 x Lithium 165 Wh',
  Lithium495 = '3 x Lithium 165 Wh',
  Lithium660 = '4 x Lithium 165 Wh',
  LithiumIon76 = '1 x Lithium-ion 76 Wh',
  LithiumIon152 = '2 x Lithium-ion 76 Wh',
  LithiumIon228 = '3 x Lithium-ion 76 Wh',
  LithiumIon304 = '4 x Lithium-ion 76 Wh',
  LithiumIon380 = '5 x Lithium-ion 76 Wh',
  LithiumIon456 = '6 x Lithium-ion 76 Wh',
  Alkaline90 = '1 x Alkaline 90 Wh',
  Alkaline180 = '2 x Alkaline 90 Wh',
  Alkaline540 = '1 x Alkaline 540 Wh',
  Alkaline1080 = '2 x Alkaline 540 Wh',
  Alkaline1620 = '3 x Alkaline 540 Wh',
  Alkaline2160 = '4 x Alkaline 540 Wh',
  Lithium1800 = '1 x Lithium 1800 Wh',
  Lithium3600 = '2 x Lithium 1800 Wh',
  Lithium5400 = '3 x Lithium 1800 Wh',
  Lithium7200 = '4 x Lithium 1800 Wh',
}

interface BatteryPackData {
  /**
   * The pack's text without '-ion': '2 x Lithium-ion 76 Wh' becomes '2 x Lithium 76 Wh'. Such a
   * shortened name is no key of `batteryPacks`, so looking it up would find None.
   */
  name: string
  /** Energy in Wh. */
  volume: number
  /**
   * 0 for None, so check before dividing by it.
   */
  voltage: number
}

/**
 * Holds each pack but None, whose entry is written out below because its name differs from its
 * text. The compiler does not demand a row for a new enum member; without one, the pack would
 * count as None, with 0 Wh.
 */
const rows: [pack: BatteryPack, volume: number, voltage: number][] = [
  [BatteryPack.Alkaline50, 50, 13],
  [BatteryPack.Alkaline100, 100, 13],
  [BatteryPack.Alkaline150, 150, 13],
  [BatteryPack.Alkaline200, 200, 13],
  [BatteryPack.LithiumIon76, 76, 13],
  [BatteryPack.LithiumIon152, 152, 13],
  [BatteryPack.LithiumIon228, 228, 13],
  [BatteryPack.LithiumIon304, 304, 13],
  [BatteryPack.LithiumIon380, 380, 13],
  [BatteryPack.LithiumIon456, 456, 13],
  [BatteryPack.Lithium165, 165, 13],
  [BatteryPack.Lithium330, 330, 13],
  [BatteryPack.Lithium495, 495, 13],
  [BatteryPack.Lithium660, 660, 13],
  [BatteryPack.Alkaline90, 90, 15],
  [BatteryPack.Alkaline180, 180, 18],
  [BatteryPack.Alkaline540, 540, 18],
  [BatteryPack.Alkaline1080, 1080, 18],
  [BatteryPack.Alkaline1620, 1620, 18],
  [BatteryPack.Alkaline2160, 2160, 18],
  [BatteryPack.Lithium1800, 1800, 18],
  [BatteryPack.Lithium3600, 3600, 18],
  [BatteryPack.Lithium5400, 5400, 18],
  [BatteryPack.Lithium7200, 7200, 18],
]

/** By the text of the pack. */
export const batteryPacks: Readonly<Record<string, BatteryPackData>> = {
  [BatteryPack.None]: { name: 'None 0 Wh', volume: 0, voltage: 0 },
  ...Object.fromEntries(
    rows.map(([pack, volume, voltage]) => [pack, { name: pack.replace('-ion', ''), volume, voltage }]),
  ),
}

/** A pack that is not in the table holds nothing. */
export function findBatteryPack(pack: string): BatteryPackData {
  // The own-key test keeps inherited names such as 'toString' from returning a function as pack
  // data. They end at None, like any unknown text.
  return batteryPacks[Object.hasOwn(batteryPacks, pack) ? pack : BatteryPack.None]
}
