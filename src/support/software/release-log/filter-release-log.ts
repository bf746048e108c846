/** Removes empty subsections and internal notes; both only where a further heading follows. */
export function filterReleaseLog(markdown: string): string {
  const withoutEmpty = replaceWhileFound(markdown, /### [A-Za-z]+\n\n#/g, '#')
  return replaceWhileFound(withoutEmpty, /### Internal.*?\n##/gs, '##')
}

/** A match takes the start of the next heading with it, so that one is found only in a further round. */
function replaceWhileFound(text: string, pattern: RegExp, replacement: string): string {
  const replaced = text.replace(pattern, replacement)
  return replaced === text ? text : replaceWhileFound(replaced, pattern, replacement)
}
