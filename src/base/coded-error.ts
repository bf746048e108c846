/** An error with a code of the log table, so that handlers can log and report it without reading its text. */
export class CodedError extends Error {
  // A text of its own, because a minified build renames classes.
  override name = 'CodedError'
  readonly code: number

  /** From an existing error its message, cause and stack are taken over. */
  constructor(failure: string | Error, code: number) {
    if (typeof failure === 'string') {
      super(failure)
    } else {
      super(failure.message, 'cause' in failure ? { cause: failure.cause } : undefined)
      if (failure.stack) this.stack = failure.stack
    }
    this.code = code
  }
}
