type System = Pick<NodeJS.Process, 'platform' | 'env'>

export function findBrowser(system?: System, isThere?: (file: string) => boolean): string | undefined
export function isSnap(program: string, isThere?: (file: string) => boolean): boolean
export function findProgram(names: string[]): string | undefined
