import type { OutputFormat } from '@/data/workers/conversion-config'
import { chooseFileToSave, type SaveTarget } from '@/engine/files/save-file'

export const saveFileTypes: Record<OutputFormat, { extension: string; description: string }> = {
  CSV: { extension: '.csv', description: 'Comma-separated values' },
  Matlab: { extension: '.mat', description: 'MAT-files' },
  Zip: { extension: '.zip', description: 'ZIP files' },
}

/** Undefined when the user cancels. */
export function chooseOutputFile(stem: string, kind: OutputFormat, title = 'Save'): Promise<SaveTarget | undefined> {
  const { extension, description } = saveFileTypes[kind]
  const types = [{ description, extensions: [extension.slice(1)] }]
  return chooseFileToSave({ title, suggestedName: withExtension(stem, extension), types })
}

/** The name before its last dot. */
export const fileStem = (name: string): string => name.replace(/\.[^.]*$/, '')

/** `extension` begins with its dot, and takes the place of one that the name has. */
export const withExtension = (name: string, extension: string): string => fileStem(name) + extension

export const lettersOnly = (text: string): string => text.replace(/[^A-Za-z]/g, '')
