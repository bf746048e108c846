/*
 * Turns a picked file into either a summary of the instrument in it or a translated reason for
 * refusing it. The checks run from cheap to specific: permission, size, content, class, metadata
 * and last the match with the current instrument. Each later check relies on the earlier ones, and
 * the first that fails decides the message. The two helpers at the end turn exceptions into
 * `undefined`, so that bad content becomes a refusal and not a rejected promise.
 */
import type { PickedFile } from '@/engine/files/file-access'
import { VirtualInstrumentBase } from '@/engine/files/instrument-base'
import type { InstrumentFile } from '@/engine/files/instrument-file'
import type { Translate } from '@/i18n/messages'
import { findVirtualInstrumentClass, type Instrument } from '@/instruments/objects/class-lookup'
import { pictureOf } from '../instrument-card'

export type InstrumentFilePreview =
  | { error: true; message: string; icon?: string }
  | {
      error: false
      name: string
      description: string
      icon: string
      limits: boolean
      hardware: boolean
      config: boolean
      plan: boolean
      dataObject: InstrumentFile
    }

interface Surroundings {
  /** The instrument that the file is to fit, if there is one. */
  current: Pick<Instrument, 'id'> | undefined
  isDesktop: boolean
  t: Translate
}

const sizeLimitBytes = 1_048_576

/** What there is to see of an instrument file, or why it can't be used. Nothing when it may not be read. */
export async function previewInstrumentFile(
  file: PickedFile,
  { current, isDesktop, t }: Surroundings,
): Promise<InstrumentFilePreview | undefined> {
  // `as const` keeps `error` the literal `true`, by which the union tells a refusal from a
  // summary.
  const refuse = (reason: string, icon?: string) =>
    ({ error: true, icon, message: t(`loadInstrumentDialog.${reason}`) }) as const
  // Only queries the permission and never prompts for it; a state of `prompt` ends here too.
  if ((await file.queryPermission({ mode: 'read' })) !== 'granted') return undefined
  const blob = await file.getFile()
  // Tested before the text is read and parsed. A file of exactly 1,048,576 bytes still passes.
  if (blob.size > sizeLimitBytes) return refuse('fileTooLarge')

  const content = await readContent(blob)
  if (!content) return refuse('incorrectFileData')
  const { id } = content
  const found = findClass(content)
  if (!found) return refuse('unknownId')
  const meta = found.InstrumentClass.getMetaId(id)
  if (!meta) return refuse('missingMeta')
  // The picture is that of the instrument in the file, not of the current one.
  if (current && current.id !== id) return refuse('thisConfigIsNot', pictureOf(meta, isDesktop))
  // Tells whether the part is there at all, whatever its value: a part that holds `null` counts as
  // well.
  const has = (part: string) => Object.hasOwn(content, part)
  return {
    error: false,
    name: id,
    description: meta.shortDescription,
    icon: meta.image2d,
    limits: has('limits'),
    hardware: has('hardware'),
    config: has('config'),
    plan: has('plan'),
    dataObject: content,
  }
}

async function readContent(blob: Blob): Promise<InstrumentFile | undefined> {
  try {
    const content: unknown = JSON.parse(await blob.text())
    // Reports unfit content by throwing, so the cast below is reached only after the check.
    VirtualInstrumentBase.verifyConfigObject(content)
    return content as InstrumentFile
  } catch {
    return undefined
  }
}

/**
 * A lookup that throws and one that finds nothing look the same to the caller: both become
 * `unknownId`.
 */
function findClass({ id, type }: InstrumentFile) {
  try {
    return findVirtualInstrumentClass(id, type)
  } catch {
    return undefined
  }
}
