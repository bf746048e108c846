/** Why an instrument refuses a command; told on the next query for its error. */
export class Refusal extends Error {
  constructor(
    message: string,
    readonly limits = '',
    readonly number = 42,
  ) {
    super(message)
  }
}
