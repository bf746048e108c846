/**
 * Turns a compact table of data formats into the list of objects that a choice can show. The
 * mapping runs once, when the module loads, and keeps the order of the table. The number serves
 * twice: as the `id`, and inside the label.
 */
interface DataFormat {
  id: number
  /** The label of the format in a choice. */
  name: string
  description: string
}

/**
 * Nothing sorts these rows, so 40 and 41 stay last, after 603. The kind is not unique, and 602 and
 * 603 share even their description: only the number tells them apart.
 */
const rows: [id: number, kind: string, description: string][] = [
  [2, 'BIN', 'Binary records, version 2'],
  [3, 'BIN', 'Binary records, version 3'],
  [4, 'BIN', 'Binary records, version 4'],
  [5, 'BIN', 'Binary records, version 5'],
  [7, 'BIN', 'Binary records, version 7'],
  [17, 'BIN', 'Binary records, version 17'],
  [20, 'BT BIN', 'Binary bottom track'],
  [100, 'NMEA', '$PQVLI, $PQVLS, $PQVLC'],
  [101, 'NMEA', '$PQVLI1, $PQVLS1, $PQVLC1'],
  [102, 'NMEA', '$PQVLI2, $PQVLS2, $PQVLC2'],
  [103, 'NMEA', '$PQVLH3, $PQVLS3, $PQVLC3'],
  [104, 'NMEA', '$PQVLH4, $PQVLS4, $PQVLC4'],
  [150, 'PD0', 'The PD0 binary format'],
  [200, 'NMEA', '$PQVLA'],
  [201, 'NMEA tags', '$PQVLA with tags'],
  [300, 'BT NMEA', '$PQVLBT'],
  [301, 'BT NMEA', '$PQVLBT with tags'],
  [302, 'BT NMEA', '$PQVLBT and $PQVLS'],
  [303, 'BT NMEA', '$PQVLBT and $PQVLS with tags'],
  [304, 'BT NMEA', '$PQVLBT3 with tags'],
  [305, 'BT NMEA', '$PQVLBT4'],
  [500, 'Wave BIN', 'Wave binary'],
  [501, 'Wave NMEA', 'Wave NMEA'],
  [502, 'Wave Legacy BIN', 'Legacy wave binary'],
  [503, 'Legacy BIN', 'Legacy binary'],
  [504, 'Legacy ASCII', 'Legacy ASCII'],
  [600, 'Legacy BIN', 'Legacy binary of the first-generation Brinvale'],
  [601, 'Legacy BIN', 'Legacy binary of the first-generation current meters (CM/DW)'],
  [602, 'Legacy ASCII', 'Legacy ASCII of the first-generation Ondrel current meters (CM/DW)'],
  [603, 'Legacy ASCII', 'Legacy ASCII of the first-generation Ondrel current meters (CM/DW)'],
  [40, 'Echo BIN', 'Echo sounder binary'],
  [41, 'Echo FP16', 'Echo sounder binary with 16-bit floating point'],
]

/**
 * Row 20 with the kind 'BT BIN' gets the name 'DF20 BT BIN'.
 */
export const dataFormats: readonly DataFormat[] = rows.map(([id, kind, description]) => ({
  id,
  name: `DF${id} ${kind}`,
  description,
}))
