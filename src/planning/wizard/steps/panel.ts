import { hasRequiredField } from '@/instruments/planning-types/helpers'
import { deepCopy, type DeploymentField } from '../../document/field'

/** One block of a step. Its rows are the plan's own fields: an edit of a row is an edit of the plan. */
export interface Panel {
  name: string
  /** Message key of its heading; without one its tables stand bare. */
  label?: string
  icon?: string
  /** Open when left out. A fixed one cannot be closed. */
  frame?: 'closed' | 'fixed'
  /** More than one where labels come twice, for they are the rows' keys. */
  tables: DeploymentField[][]
  /** What stands in its block "Advanced settings". */
  advancedTables?: DeploymentField[][]
}

/** The fields of a group, in the order of the names. */
export function pickRows<Name extends string>(group: Record<NoInfer<Name>, DeploymentField>, ...names: Name[]) {
  return names.map((name): DeploymentField => group[name])
}

/** The field as a panel shows it, whatever the engine says. The value remains the plan's. */
export function shownAs(field: DeploymentField, attributes: Partial<DeploymentField>): DeploymentField {
  return {
    ...field,
    ...attributes,
    get value() {
      return field.value
    },
    set value(value) {
      field.value = value
    },
  }
}

export const hasRows = (tables: DeploymentField[][] = []) => hasRequiredField(tables.flat())

/** Copies that cannot be changed and lead nowhere. */
function lockRows(rows: DeploymentField[]): DeploymentField[] {
  return rows.map(row => ({ ...deepCopy(row), hint: undefined, readonly: row.control ? true : row.readonly }))
}

export function lockPanel(panel: Panel): Panel {
  return { ...panel, tables: panel.tables.map(lockRows), advancedTables: panel.advancedTables?.map(lockRows) }
}
