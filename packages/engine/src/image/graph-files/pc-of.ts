import { isUuid } from '@pelmoria/contract'

/** The id of the PC that a node's `where` chooses. Undefined for this PC. */
export const pcOf = (where: unknown): string | undefined => {
  const id = typeof where === 'string' && where.startsWith('pc:') ? where.slice(3) : undefined
  return isUuid(id) ? id : undefined
}
