/**
 * One resource that a page opened: a socket, a file writer, an FTP client, a serial port. The channel calls its
 * operations, carries its events to the page in order, and disposes it when the page lets go of it or is gone.
 */
export interface Service {
  readonly operations: Readonly<Record<string, (...args: never[]) => unknown>>
  /** Frees everything that the resource holds; must not throw, and may be called in any state. */
  dispose(): void | Promise<void>
}

interface ServiceContext {
  /** Sends an event to the page; arguments are plain data and byte arrays. */
  emit(event: string, ...args: unknown[]): void
  /**
   * Registers what stops and continues reading from outside. The channel calls it while more bytes wait for the page
   * than it can take, so that a fast sender is held back by its own protocol instead of filling the host's memory.
   */
  onFlow(control: { pause(): void; resume(): void }): void
}

export type ServiceFactory = (context: ServiceContext) => Service
