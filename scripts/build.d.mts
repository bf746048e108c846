/**
 * Types the build script; `findHostProgram` needs a finished build to read.
 */
export function buildIfNeeded(): Promise<void>
export function findHostProgram(): string
