import {
  collection,
  type DocumentSnapshot,
  deleteDoc,
  doc,
  FieldPath,
  type Firestore,
  getDocFromCache,
  limit,
  onSnapshot,
  orderBy,
  query,
  serverTimestamp,
  setDoc,
  startAfter,
  Timestamp,
  where,
} from '@firebase/firestore'
import { fields, isUuid, type LiveRoomEntry } from '@pelmoria/contract'
import type { Clock } from '../../../core'
import { isoOf } from '../live-message'
import { type Stop, TYPING_FOR_MS } from '../live-session'
import type { RoomMarks } from '../room-signals'

/** A read mark that took longer than this to write was delayed by a network outage. */
const LATE_MS = 60_000

/** For a time that the server has not set yet, the library's estimate is used. */
const timeOf = (snapshot: DocumentSnapshot, field: string) =>
  isoOf(snapshot.get(field, { serverTimestamps: 'estimate' }))

/** The documents of the person's rooms, with the read and typing marks in them. */
export class StoreRooms {
  /**
   * The newest read mark that this PC has begun to write in each room. Correcting the time of an older one would
   * overwrite it.
   */
  private readonly latestReadMarks = new Map<string, object>()

  constructor(
    private readonly db: Firestore,
    private readonly userId: string,
    private readonly clock: Clock,
  ) {}

  async markRead(roomId: string, messageId: string | null): Promise<void> {
    const known = isUuid(messageId) ? messageId : null
    const correctTimeIfLate = await this.prepareReadMark(roomId, known)
    await setDoc(this.ownMark(roomId, 'reads'), { at: serverTimestamp(), messageId: known })
    await correctTimeIfLate()
  }

  /**
   * Call it before writing a read mark, and call the returned function when the write is confirmed. After an outage the
   * mark gets the time of its arrival, which would also mark newer messages as read. The returned function then sets
   * the earlier time.
   */
  async prepareReadMark(roomId: string, messageId: string | null): Promise<() => Promise<void>> {
    const mark = { messageId }
    const startedAt = this.clock.now()
    this.latestReadMarks.set(roomId, mark)
    // Undefined when the room is not in the cache.
    const room = await getDocFromCache(doc(this.db, 'rooms', roomId)).catch(() => undefined)
    const seen: unknown = room?.get('lastMessageAt', { serverTimestamps: 'previous' })
    return async () => {
      const isLate = this.clock.now() - startedAt > LATE_MS && this.latestReadMarks.get(roomId) === mark
      if (isLate && seen instanceof Timestamp && (await this.othersWrote(roomId, seen)))
        await setDoc(this.ownMark(roomId, 'reads'), { ...mark, at: seen })
    }
  }

  /**
   * Whether others have written after `since`. True if this cannot be checked, so that no new message is marked as
   * read.
   */
  private othersWrote(roomId: string, since: Timestamp): Promise<boolean> {
    const messages = query(
      collection(this.db, 'rooms', roomId, 'messages'),
      orderBy('createdAt'),
      startAfter(since),
      limit(100),
    )
    return new Promise((resolve) => {
      const end = (found: boolean) => {
        stop()
        resolve(found)
      }
      // Uses a listener, since right after a reconnect the library refuses a one-time query.
      const stop = onSnapshot(
        messages,
        { includeMetadataChanges: true },
        ({ docs, metadata }) =>
          metadata.fromCache || end(docs.some((message) => message.get('author') !== this.userId)),
        () => end(true),
      )
    })
  }

  markTyping(roomId: string, on: boolean): Promise<void> {
    const mark = this.ownMark(roomId, 'typing')
    return on
      ? setDoc(mark, { until: Timestamp.fromMillis(this.clock.now() + TYPING_FOR_MS) })
      : deleteDoc(mark)
  }

  /** The typing marks of the other members, including expired ones. */
  onTypingMarks(roomId: string, listener: (marks: { id: string; until: number }[]) => void): Stop {
    const markOf = (snapshot: DocumentSnapshot) => {
      const until: unknown = snapshot.get('until')
      return { id: snapshot.id, until: until instanceof Timestamp ? until.toMillis() : 0 }
    }
    return onSnapshot(
      collection(this.db, 'rooms', roomId, 'typing'),
      ({ docs }) => listener(docs.filter(({ id }) => id !== this.userId).map(markOf)),
      () => listener([]),
    )
  }

  /** A room is reported only when its read mark is loaded. */
  onRooms(listener: (rooms: LiveRoomEntry[]) => void, onError: (error: unknown) => void): Stop {
    let rooms: Pick<LiveRoomEntry, 'id' | 'lastMessageAt'>[] = []
    const readMarks = new Map<string, { stop: Stop; mark?: Pick<LiveRoomEntry, 'readAt' | 'hasRead'> }>()
    const report = () =>
      listener(
        rooms.flatMap((room) => {
          const mark = readMarks.get(room.id)?.mark
          return mark ? { ...room, ...mark } : []
        }),
      )
    const subscribeReadMark = (roomId: string) => {
      const storeMark = (snapshot: DocumentSnapshot) => {
        readMarks.set(roomId, { stop, mark: { readAt: timeOf(snapshot, 'at'), hasRead: snapshot.exists() } })
        report()
      }
      // Errors are ignored: the room then disappears from the query too, which ends this subscription.
      const stop = onSnapshot(this.ownMark(roomId, 'reads'), storeMark, () => {})
      readMarks.set(roomId, { stop })
    }
    const setRooms = (next: typeof rooms) => {
      rooms = next
      const ids = new Set(next.map(({ id }) => id))
      for (const [id, { stop }] of readMarks) if (!ids.has(id) && readMarks.delete(id)) stop()
      for (const id of ids) if (!readMarks.has(id)) subscribeReadMark(id)
    }

    const stop = onSnapshot(
      this.roomsQuery(),
      ({ docs }) => {
        setRooms(docs.map((room) => ({ id: room.id, lastMessageAt: timeOf(room, 'lastMessageAt') })))
        report()
      },
      onError,
    )
    return () => {
      stop()
      setRooms([])
    }
  }

  /** Reports only states that the server has confirmed, so that the person's own message is signalled once. */
  onMarks(listener: (rooms: Map<string, RoomMarks>) => void, onError: (error: unknown) => void): Stop {
    const marksOf = (room: DocumentSnapshot) => ({
      sig: fields(room.get('sig')),
      lastMessageAt: timeOf(room, 'lastMessageAt'),
    })
    return onSnapshot(
      this.roomsQuery(),
      { includeMetadataChanges: true },
      ({ docs, metadata }) => {
        if (!metadata.hasPendingWrites) listener(new Map(docs.map((room) => [room.id, marksOf(room)])))
      },
      onError,
    )
  }

  private ownMark(roomId: string, marks: 'reads' | 'typing') {
    return doc(this.db, 'rooms', roomId, marks, this.userId)
  }

  private roomsQuery() {
    return query(collection(this.db, 'rooms'), where(new FieldPath('members', this.userId), '==', true))
  }
}
