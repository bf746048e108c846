/** The lines that a script sends: without comments, trimmed, none empty. */
export function listScriptLines(script: string): string[] {
  return script
    .replace(/\/\*[\s\S]*?\*\//g, '')
    .split(/\r?\n/)
    .map(line => line.replace(/\/\/[^]*$/, '').trim())
    .filter(line => line !== '')
}
