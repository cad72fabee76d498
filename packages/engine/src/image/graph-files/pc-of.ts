import { isUuid } from '@pelmoria/contract'

/** The id of the other PC on which a node is to run. */
export const pcOf = (where: unknown): string | undefined => {
  const id = typeof where === 'string' && where.startsWith('pc:') ? where.slice(3) : undefined
  return isUuid(id) ? id : undefined
}
