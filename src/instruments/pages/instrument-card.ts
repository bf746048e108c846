import type { InstrumentMeta } from '@/engine/files/instrument-meta'

/** Many models carry their head in their name already. */
export function titleOf(id = '', headId = ''): string {
  return headId && !id.includes(headId) ? `${id} ${headId}` : id
}

/** The desktop's page and its pictures are neighbours; a web server has them at its root. */
export function pictureOf(meta: Pick<InstrumentMeta, 'image2d'> | undefined, isDesktop: boolean): string | undefined {
  if (!meta?.image2d) return undefined
  return isDesktop ? meta.image2d : `/${meta.image2d}`
}
