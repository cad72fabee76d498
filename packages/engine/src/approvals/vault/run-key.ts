import { fields } from '@pelmoria/contract'

const isTexts = (value: unknown): value is string[] =>
  Array.isArray(value) && value.length > 0 && value.every((one) => typeof one === 'string')

/** Ties what was decided about a run to exactly that call; empty for an input that is no run. */
export const runKey = (input: unknown): string => {
  const { argv, env, cwd = null } = fields(input)
  if (!isTexts(argv) || !isTexts(env) || (cwd !== null && typeof cwd !== 'string')) return ''
  return JSON.stringify({ argv, env, cwd })
}
