/** A sentence as its frame and what it says; any other text is all body. */
export function splitSentence(command: string): { prefix: string; body: string; checksum: string } {
  const [, prefix = '', body = command, checksum = ''] = /^(\$PQVL,)(.*)(\*.*)$/is.exec(command) ?? []
  return { prefix, body, checksum }
}
