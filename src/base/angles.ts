/** The angle in degrees, brought into 0 to 360 (360 excluded). */
export function normalizeAngle(degrees: number): number {
  const rest = degrees % 360
  return rest < 0 ? rest + 360 : rest
}

export const degToRad = (degrees: number): number => (Math.PI / 180) * degrees

export const radToDeg = (radians: number): number => (180 / Math.PI) * radians
