import { decimalPlaces } from '@/instruments/planning-types/helpers'
import type { DeploymentField } from '../../document/field'

type Entry = number | string | undefined
/** True, or what is wrong with the entry. */
type Rule = (entry: Entry) => true | string
type Limits = Pick<DeploymentField, 'value' | 'length' | 'min' | 'max' | 'stray'>

const missing = 'Field is required'
const isPresent: Rule = entry => entry !== undefined || missing
const toNumber = (entry: Entry) => (typeof entry === 'number' ? entry : parseFloat(entry ?? ''))

/** The limits themselves are allowed values. */
export function buildValidationRules({ value, length, min, max, stray }: Limits): Rule[] {
  if (typeof value === 'string') return length ? [entry => Boolean(entry) || missing] : []
  if (min !== undefined && max !== undefined) {
    const isBetween = (entry: Entry) => toNumber(entry) >= min && toNumber(entry) <= max
    if (stray === undefined) return [entry => isBetween(entry) || `Keep between ${min} and ${max}`, isPresent]
    return [entry => isBetween(entry) || entry === stray || `Use ${stray} or between ${min} and ${max}`, isPresent]
  }
  if (min !== undefined) return [isPresent, entry => toNumber(entry) >= min || `Keep over ${min}`]
  if (stray !== undefined) return [isPresent, entry => toNumber(entry) === stray || `Must be ${stray}`]
  if (max !== undefined) return [isPresent, entry => toNumber(entry) <= max || `Keep under ${max}`]
  return [entry => (entry !== undefined && entry !== '') || missing]
}

/** A number field steps from its lower limit: without a step of its own, by one in that limit's last decimal. */
export function findStep({ step, min, max }: Pick<DeploymentField, 'step' | 'min' | 'max'>): number {
  if (step !== undefined) return step
  return max === undefined ? 1 : Number(`1e-${Math.min(decimalPlaces(min), 4)}`)
}
