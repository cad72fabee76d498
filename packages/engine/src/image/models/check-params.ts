import type { ParamSpec } from '@pelmoria/contract'
import type { ModelParams } from '../flow/model-adapter'
import { intIn } from '../kinds/params'

/**
 * The parameters completed with defaults, or what is wrong with them. Parameters named in `extra` are allowed and
 * skipped.
 */
export const checkParams = (
  specs: Record<string, ParamSpec>,
  params: Record<string, unknown>,
  extra: readonly string[] = [],
): ModelParams | string => {
  const names = Object.keys(specs)
  const stray = Object.keys(params).find((name) => !names.includes(name) && !extra.includes(name))
  if (stray !== undefined) return `unknown param "${stray}" (allowed: ${names.join(', ') || 'none'})`

  const checked: ModelParams = {}
  for (const [name, spec] of Object.entries(specs)) {
    const value = params[name] ?? ''
    if (value === '') checked[name] = spec.default
    else if (fits(value, spec)) checked[name] = value
    else return `param "${name}" must be ${validValues(spec)}`
  }
  return checked
}

const fits = (value: unknown, spec: ParamSpec): value is string | number =>
  spec.type === 'enum'
    ? typeof value === 'string' && spec.values.includes(value)
    : intIn(value, spec.min, spec.max)

const validValues = (spec: ParamSpec): string =>
  spec.type === 'enum' ? `one of ${spec.values.join(', ')}` : `an integer ${spec.min}–${spec.max}`
