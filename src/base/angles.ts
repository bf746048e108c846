/** The angle in degrees, brought into 0 to 360 (360 excluded). */
export function normalizeAngle(degrees: number): number {
  const rest = degrees % 360
  return rest < 0 ? rest + 360 : rest
}
