/** The lines that a script sends: without comments, trimmed, none empty. A lone CR may end one for an instrument. */
export function listScriptLines(script: string): string[] {
  return script
    .replace(/\/\*[\s\S]*?\*\//g, '')
    .split(/[\r\n]/)
    .map(line => line.replace(/\/\/[^]*$/, '').trim())
    .filter(line => line !== '')
}

/** The same lines for the user to judge: characters that don't print, or that turn the text, could hide a command. */
export function showScriptLines(script: string): string[] {
  const spellOut = (character: string) => `\\u{${character.codePointAt(0)!.toString(16)}}`
  return listScriptLines(script).map(line => line.replace(/[^ -~]/gu, spellOut))
}
