import type { Room, RoomChange } from '@pelmoria/contract'
import type { RoomServer } from '@pelmoria/engine'
import { dropOldest } from './latest'
import { noticeable, type RoomNotice, roomNotice, roomNoticeBody } from './room-notice'

const RECENT_MAX = 10
const FRESH_MS = 10 * 60_000
const HANDLED_MAX = 500
const TRIES_MAX = 3
const RETRY_MS = 5000

export type NoticedRooms = Pick<RoomServer, 'me' | 'call' | 'live' | 'onChange'>

interface RoomNotifyOptions {
  server: Omit<NoticedRooms, 'onChange'>
  enabled(): boolean
  looking(roomId: string): boolean
  show(notice: { roomId: string; title: string; body: string }): void
}

/** The cached state of one person's rooms. `restart` replaces it, and reads that still use the old one end. */
interface Known {
  userId: string | undefined
  /** For each room, the time up to which its messages need no notification. */
  floors: Map<string, number>
  rooms: Map<string, Room>
  /** Names by room id, then by user id. */
  names: Map<string, Map<string, string>>
  loadingFloors?: Promise<void>
}

const logFailure = (what: string) => (error: unknown) =>
  console.warn(`[room-notify] ${what} failed: ${String(error).slice(0, 200)}`)

/** Shows one system notification for the new messages of a team room. */
export const createRoomNotify = ({ server, enabled, looking, show }: RoomNotifyOptions) => {
  const handled = new Set<string>()
  /** The rooms that are being read. The value is true when the room has changed again meanwhile. */
  const reading = new Map<string, boolean>()
  let current: Known

  const loadFloors = (known: Known): Promise<void> => {
    known.loadingFloors = server
      .call('room_list', {})
      .then((rooms) => {
        for (const room of rooms ?? []) {
          known.rooms.set(room.id, room)
          if (!known.floors.has(room.id)) known.floors.set(room.id, Date.parse(room.lastMessageAt ?? '') || 0)
        }
      })
      .catch(logFailure('room_list'))
    return known.loadingFloors
  }

  const start = (): void => {
    current = { userId: server.me()?.userId, floors: new Map(), rooms: new Map(), names: new Map() }
    if (current.userId && enabled()) void loadFloors(current)
  }

  const recent = async (room: string): Promise<RoomNotice[]> => {
    // Leave out own messages that are not sent yet. Their time is from this PC's clock, which may be minutes ahead.
    const messages = server.live?.status().on
      ? (await server.live.recent(room, RECENT_MAX)).filter(({ pending }) => !pending)
      : await server.call('room_messages', { room, before: null, max: RECENT_MAX })
    return messages.map(roomNotice).filter(({ at }) => !Number.isNaN(at))
  }

  /**
   * Moves the room's floor up and returns the messages above the old floor. Returns none when the room had no floor
   * yet.
   */
  const takeFresh = (
    { floors, userId = '' }: Known,
    roomId: string,
    messages: RoomNotice[],
  ): RoomNotice[] => {
    const floor = floors.get(roomId)
    floors.set(roomId, Math.max(floor ?? 0, ...messages.map(({ at }) => at)))
    if (floor === undefined || !enabled()) return []
    return messages
      .filter(({ id, at }) => at > floor && Date.now() - at <= FRESH_MS && !handled.has(id))
      .filter((message) => noticeable(message, userId))
      .sort((a, b) => a.at - b.at)
  }

  const senderOf = async ({ names }: Known, room: string, { kind, authorId, authorName }: RoomNotice) => {
    if (kind === 'ai') return 'AI'
    if (authorName) return authorName
    if (!names.get(room)?.has(authorId ?? '')) {
      // then the sender is shown without a name
      const members = await server.call('room_members', { room }).catch(() => [])
      names.set(room, new Map(members.map(({ userId, name }) => [userId, name])))
    }
    return names.get(room)?.get(authorId ?? '') || '팀원'
  }

  const markHandled = (messages: RoomNotice[]): void => {
    for (const { id } of messages) dropOldest(handled.add(id), HANDLED_MAX)
  }

  const read = async (roomId: string): Promise<void> => {
    const known = current
    await known.loadingFloors
    if (known !== current) return
    const fresh = takeFresh(known, roomId, await recent(roomId))
    const last = fresh.at(-1)
    if (!last || known !== current) return
    if (looking(roomId)) return markHandled(fresh)
    if (!known.rooms.has(roomId)) await loadFloors(known)
    const sender = await senderOf(known, roomId, last)
    if (known !== current) return
    markHandled(fresh)
    const room = known.rooms.get(roomId)
    const title = room?.dm?.name ?? room?.name ?? '팀 방'
    show({ roomId, title, body: roomNoticeBody(sender, last, fresh.length - 1) })
  }

  const readUntilQuiet = async (roomId: string): Promise<void> => {
    let failures = 0
    do {
      reading.set(roomId, false)
      try {
        await read(roomId)
      } catch (error) {
        logFailure(`read ${roomId}`)(error)
        if (++failures >= TRIES_MAX) continue
        // Retry now: the next change of the room may come hours later.
        await new Promise((resolve) => setTimeout(resolve, RETRY_MS).unref())
        reading.set(roomId, true)
      }
    } while (reading.get(roomId))
    reading.delete(roomId)
  }

  const onChange = ({ table, roomId }: RoomChange): void => {
    if (server.me()?.userId !== current.userId) start()
    if (!current.userId || !enabled()) return
    if (table === 'room_members') {
      if (roomId) current.names.delete(roomId)
      else void loadFloors(current)
    }
    if (table !== 'messages' || !roomId) return
    if (reading.has(roomId)) reading.set(roomId, true)
    else void readUntilQuiet(roomId)
  }

  start()
  return { restart: start, onChange }
}
