import { afterEach, expect, it, vi } from 'vitest'
import { choosePathToSave } from './save-file'

afterEach(() => void vi.unstubAllGlobals())

it.each([
  { typed: ['/d/new'], path: '/d/new.csv', proposed: ['a.csv'] },
  { typed: ['/d/old.TXT'], path: '/d/old.TXT', proposed: ['a.csv'] },
  { typed: [undefined], path: undefined, proposed: ['a.csv'] },
  { typed: ['/d/old', '/d/old.csv'], path: '/d/old.csv', proposed: ['a.csv', '/d/old.csv'] },
  { typed: ['/d/old', '/d/old', undefined], path: undefined, proposed: ['a.csv', '/d/old.csv', '/d/old.csv'] },
])(
  'adds the extension, but replaces no file that the dialog has not seen: $typed',
  async ({ typed, path, proposed }) => {
    const asked: string[] = []
    const showSaveDialog = async ({ defaultPath }: { defaultPath: string }) => {
      const filePath = typed[asked.push(defaultPath) - 1]
      return { canceled: !filePath, filePath }
    }
    const exists = async (file: string) => file.startsWith('/d/old')
    vi.stubGlobal('window', { fileDialogBridge: { showSaveDialog }, fileWriterBridge: { exists } })
    const types = [{ description: 'Tables', extensions: ['csv', 'txt'] }]
    expect(await choosePathToSave({ title: 'Save', suggestedName: 'a.csv', types })).toBe(path)
    expect(asked).toEqual(proposed)
  },
)
