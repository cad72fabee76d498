import type { Room } from '@pelmoria/contract'

export const roomLabel = ({ name, dm }: Room): string => (dm ? `${dm.name} (1:1)` : name)

/**
 * Whether the name looks like a repository or a one-to-one room. Rooms can be named freely, but must not imitate those.
 */
const looksReserved = (query: string): boolean => /^[^\s/]+\/[^\s/]+$/.test(query) || query.endsWith('(1:1)')

/** The rooms that an agent can mean by this name. */
export const roomsNamed = (rooms: readonly Room[], given: string): Room[] => {
  const query = given.trim().normalize()
  if (query === '') return []
  return rooms.filter(
    (room) =>
      room.repo?.toLowerCase() === query.toLowerCase() ||
      (roomLabel(room).normalize() === query && (room.dm || !looksReserved(query))),
  )
}
