/*
 * Gives a failed command, from a message or an error, the shared log code for commands and keeps
 * its request for the catcher.
 */
import { CodedError } from '@/base/coded-error'
import { BaseLogMap } from '@/base/log-codes'
import type { CommandRequest } from '@/engine/protocol/types'

/** A failed command, with the request that failed. */
export class CommandError extends CodedError {
  override name = 'CommandError'
  readonly command: CommandRequest

  constructor(failure: string | Error, command: CommandRequest) {
    super(failure, BaseLogMap.COMMAND_ERROR)
    this.command = command
  }
}
