/**
 * Finds the names of velocity components: the record id picks a table, the coordinate system picks
 * a row in it, and the number of beams cuts the list. A failed lookup gives numbered unknown names
 * instead of an error.
 */
const vehicleAxes: Record<string, string[] | undefined> = {
  Vehicle: ['VehicleX', 'VehicleY', 'VehicleZ'],
  Beam: ['Beam1', 'Beam2', 'Beam3'],
  ENU: ['East', 'North', 'Up'],
  NED: ['North', 'East', 'Down'],
}

const profilerAxes: Record<string, string[] | undefined> = {
  ENU: ['East', 'North', 'Up', 'Up2'],
  XYZ: ['X', 'Y', 'Z', 'Z2'],
  BEAM: ['Beam1', 'Beam2', 'Beam3', 'Beam4'],
}

const unknownAxes = ['Unknown1', 'Unknown2', 'Unknown3', 'Unknown4']

const vehicleIds = [192, 193]
const profilerIds = [21, 22, 38, 85, 86, 200]
const centralBeamIds = [24, 26, 30, 31]

/** The names of a record's velocity components; they reach the users' files. */
export function coordinateSystemLabelsFor(id: number, coordinateSystem: string, numberOfBeams?: number): string[] {
  if (centralBeamIds.includes(id)) return ['CentralBeam']
  // Without a number of beams the whole list is returned. `slice` also copies, so callers never
  // hold the shared tables themselves.
  return axesOf(id, coordinateSystem).slice(0, numberOfBeams)
}

function axesOf(id: number, coordinateSystem: string): string[] {
  if (vehicleIds.includes(id)) return vehicleAxes[coordinateSystem] ?? unknownAxes.slice(0, 3)
  if (profilerIds.includes(id)) return profilerAxes[coordinateSystem] ?? unknownAxes
  return unknownAxes
}
