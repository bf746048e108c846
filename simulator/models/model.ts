export type Family =
  'ondrel2' | 'welm2' | 'horizontalProfiler2D' | 'pellix2' | 'veyra' | 'dvl' | 'drussel' | 'ondrel' | 'welm' | 'pellix'

/** Everything that makes one simulated instrument of the second generation differ from another. */
export interface Model {
  family: Family
  /** The identity text, head id included. */
  name: string
  serialNumber: number
  /** Groups of settings and readings; where a group comes twice, the later values hold. */
  settings: string[]
  /** In what this model differs from its family. */
  changes: string[]
  /** Keywords that are answered with a plain OK and change nothing here. */
  acknowledged: string
  /** Replies of several lines that never change, by keyword. */
  listings?: Record<string, string>
}

export interface ModelFamily extends Omit<Model, 'family' | 'name' | 'serialNumber' | 'changes'> {
  /** The first is the usual one. */
  models: {
    name: string
    serialNumber: number
    changes: string[]
    /** Groups that the rest of the family doesn't have. */
    ownGroups?: string
  }[]
}
