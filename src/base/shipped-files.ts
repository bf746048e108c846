/** A file of the application's own, from `public/`. */
export async function fetchShippedFile(path: string): Promise<Response> {
  const response = await fetch(path)
  if (!response.ok) throw new Error(`${path} can not be loaded: ${response.status} ${response.statusText}`)
  return response
}
