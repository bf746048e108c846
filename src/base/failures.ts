/** Its text tells the user what to do now. `reportFailure` adds it to whatever else he is told. */
export class Advice extends Error {}

/** What was thrown as an error: anything can be thrown. */
export const toError = (failure: unknown): Error => (failure instanceof Error ? failure : new Error(String(failure)))

export const messageOf = (failure: unknown): string => (failure instanceof Error ? failure.message : String(failure))
