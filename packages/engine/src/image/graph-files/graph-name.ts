import { isDeviceName } from '@pelmoria/contract'

const NAME_MAX = 80
const FORM = /^[\p{L}\p{N}_\-. ]+$/u
const REFUSED = /^\.|\.\.|[. ]$/

/** The name of a graph as its file bears it, without ".json"; undefined when it cannot be one. */
export const graphName = (raw: unknown): string | undefined => {
  if (typeof raw !== 'string') return undefined
  const name = raw.trim().replace(/\.json$/i, '')
  const fits = FORM.test(name) && !REFUSED.test(name) && !isDeviceName(name) && [...name].length <= NAME_MAX
  return fits ? name : undefined
}
