/*
 * Flattens the families into one list of models, each carrying its family's common parts, and
 * finds a model in it by family and part of its name.
 */
import { drussel } from './drussel'
import { dvl } from './dvl'
import { horizontalProfiler2D } from './horizontal-profiler-2d'
import type { Model, ModelFamily } from './model'
import { ondrel2 } from './ondrel2'
import { pellix2 } from './pellix2'
import { veyra } from './veyra'
import { welm2 } from './welm2'

const families = { ondrel2, welm2, horizontalProfiler2D, pellix2, veyra, dvl, drussel } satisfies Record<
  string,
  ModelFamily
>

/**
 * A model's own groups come last, so their values hold over the family's.
 */
export const models: Model[] = Object.entries(families).flatMap(([family, { models, ...common }]) =>
  models.map(({ ownGroups = '', ...model }) => ({
    ...common,
    ...model,
    settings: [...common.settings, ownGroups],
    family: family as keyof typeof families,
  })),
)

/** The first model of a family, or the one whose name holds `name`. */
export function findModel(family: string, name = ''): Model {
  // Every name includes the empty text, so without `name` the family's first model is found.
  const model = models.find(candidate => candidate.family === family && candidate.name.includes(name))
  if (!model) throw new Error(`There is no simulated ${family} ${name}`.trim())
  return model
}
