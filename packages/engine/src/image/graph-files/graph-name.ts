import { isDeviceName } from '@pelmoria/contract'

const NAME_MAX = 80
const FORM = /^[\p{L}\p{N}_\-. ]+$/u
const REFUSED = /^\.|\.\.|[. ]$/

/** The file name of a graph without ".json". Undefined when the value is no valid name. */
export const graphName = (raw: unknown): string | undefined => {
  if (typeof raw !== 'string') return undefined
  const name = raw.trim().replace(/\.json$/i, '')
  const fits = FORM.test(name) && !REFUSED.test(name) && !isDeviceName(name) && [...name].length <= NAME_MAX
  return fits ? name : undefined
}
