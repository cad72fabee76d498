import type { Room, RoomChange } from '@pelmoria/contract'
import type { RoomServer } from '@pelmoria/engine'
import { dropOldest } from './latest'
import { needsNotification, type RoomNotice, roomNotice, roomNoticeBody } from './room-notice'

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

/** The cached state of one person's rooms. `restart` replaces it, which ends all reads that still use the old one. */
interface RoomCache {
  userId: string | undefined
  /** For each room, the time up to which its messages need no notification. */
  notifiedUntil: Map<string, number>
  rooms: Map<string, Room>
  /** Names by room id, then by user id. */
  names: Map<string, Map<string, string>>
  loadingRooms?: Promise<void>
}

const failureLogger = (what: string) => (error: unknown) =>
  console.warn(`[room-notify] ${what} failed: ${String(error).slice(0, 200)}`)

/** Shows one system notification for the new messages of a team room. */
export const createRoomNotify = ({ server, enabled, looking, show }: RoomNotifyOptions) => {
  const handled = new Set<string>()
  /** The rooms that are being read. The value is true when the room has changed again meanwhile. */
  const reading = new Map<string, boolean>()
  let current: RoomCache

  const loadRooms = (cache: RoomCache): Promise<void> => {
    cache.loadingRooms = server
      .call('room_list', {})
      .then((rooms) => {
        for (const room of rooms ?? []) {
          cache.rooms.set(room.id, room)
          if (!cache.notifiedUntil.has(room.id))
            cache.notifiedUntil.set(room.id, Date.parse(room.lastMessageAt ?? '') || 0)
        }
      })
      .catch(failureLogger('room_list'))
    return cache.loadingRooms
  }

  const resetCache = (): void => {
    current = { userId: server.me()?.userId, notifiedUntil: new Map(), rooms: new Map(), names: new Map() }
    if (current.userId && enabled()) void loadRooms(current)
  }

  /** The room's newest messages. */
  const recent = async (room: string): Promise<RoomNotice[]> => {
    // Leave out own messages that are not sent yet. Their time is from this PC's clock, which may be minutes ahead.
    const messages = server.live?.status().on
      ? (await server.live.recent(room, RECENT_MAX)).filter(({ pending }) => !pending)
      : await server.call('room_messages', { room, before: null, max: RECENT_MAX })
    return messages.map(roomNotice).filter(({ at }) => !Number.isNaN(at))
  }

  /**
   * Returns the room's messages since the last call that need a notification. The first call for an unknown room
   * returns none.
   */
  const takeFresh = (
    { notifiedUntil, userId = '' }: RoomCache,
    roomId: string,
    messages: RoomNotice[],
  ): RoomNotice[] => {
    const since = notifiedUntil.get(roomId)
    notifiedUntil.set(roomId, Math.max(since ?? 0, ...messages.map(({ at }) => at)))
    if (since === undefined || !enabled()) return []
    return messages
      .filter(({ id, at }) => at > since && Date.now() - at <= FRESH_MS && !handled.has(id))
      .filter((message) => needsNotification(message, userId))
      .sort((a, b) => a.at - b.at)
  }

  const findSenderName = async (
    { names }: RoomCache,
    room: string,
    { kind, authorId, authorName }: RoomNotice,
  ) => {
    if (kind === 'ai') return 'AI'
    if (authorName) return authorName
    if (!names.get(room)?.has(authorId ?? '')) {
      // If this fails, the sender is shown without a name.
      const members = await server.call('room_members', { room }).catch(() => [])
      names.set(room, new Map(members.map(({ userId, name }) => [userId, name])))
    }
    return names.get(room)?.get(authorId ?? '') || '팀원'
  }

  const markHandled = (messages: RoomNotice[]): void => {
    for (const { id } of messages) dropOldest(handled.add(id), HANDLED_MAX)
  }

  const readAndNotify = async (roomId: string): Promise<void> => {
    const cache = current
    await cache.loadingRooms
    if (cache !== current) return
    const fresh = takeFresh(cache, roomId, await recent(roomId))
    const last = fresh.at(-1)
    if (!last || cache !== current) return
    if (looking(roomId)) return markHandled(fresh)
    if (!cache.rooms.has(roomId)) await loadRooms(cache)
    const sender = await findSenderName(cache, roomId, last)
    if (cache !== current) return
    markHandled(fresh)
    const room = cache.rooms.get(roomId)
    const title = room?.dm?.name ?? room?.name ?? '팀 방'
    show({ roomId, title, body: roomNoticeBody(sender, last, fresh.length - 1) })
  }

  const readUntilUnchanged = async (roomId: string): Promise<void> => {
    let failures = 0
    do {
      reading.set(roomId, false)
      try {
        await readAndNotify(roomId)
      } catch (error) {
        failureLogger(`read ${roomId}`)(error)
        if (++failures >= TRIES_MAX) continue
        // Retry now: the next change of the room may come hours later.
        await new Promise((resolve) => setTimeout(resolve, RETRY_MS).unref())
        reading.set(roomId, true)
      }
    } while (reading.get(roomId))
    reading.delete(roomId)
  }

  const onChange = ({ table, roomId }: RoomChange): void => {
    if (server.me()?.userId !== current.userId) resetCache()
    if (!current.userId || !enabled()) return
    if (table === 'room_members') {
      if (roomId) current.names.delete(roomId)
      else void loadRooms(current)
    }
    if (table !== 'messages' || !roomId) return
    if (reading.has(roomId)) reading.set(roomId, true)
    else void readUntilUnchanged(roomId)
  }

  resetCache()
  return { restart: resetCache, onChange }
}
