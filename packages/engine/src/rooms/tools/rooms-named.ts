import type { Room } from '@pelmoria/contract'

export const roomLabel = ({ name, dm }: Room): string => (dm ? `${dm.name} (1:1)` : name)

/** Anyone can name a room, so a name must not pass for a repository or a one-to-one room. */
const looksTaken = (query: string): boolean => /^[^\s/]+\/[^\s/]+$/.test(query) || query.endsWith('(1:1)')

/** The rooms that an agent can mean. */
export const roomsNamed = (rooms: readonly Room[], given: string): Room[] => {
  const query = given.trim().normalize()
  if (query === '') return []
  return rooms.filter(
    (room) =>
      room.repo?.toLowerCase() === query.toLowerCase() ||
      (roomLabel(room).normalize() === query && (room.dm || !looksTaken(query))),
  )
}
