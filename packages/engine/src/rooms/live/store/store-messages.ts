import { setTimeout as sleep } from 'node:timers/promises'
import {
  Bytes,
  collection,
  type DocumentSnapshot,
  deleteDoc,
  doc,
  documentId,
  endBefore,
  type Firestore,
  type FirestoreError,
  getDoc,
  getDocFromServer,
  getDocs,
  getDocsFromServer,
  limitToLast,
  onSnapshot,
  orderBy,
  type QueryConstraint,
  type QuerySnapshot,
  query,
  serverTimestamp,
  Timestamp,
  writeBatch,
} from '@firebase/firestore'
import {
  fields,
  isUuid,
  type LiveRoomMessage,
  parseRoomImage,
  ROOM_IMAGE_MAX,
  type RoomImage,
} from '@pelmoria/contract'
import type { Clock } from '../../../core'
import type { RoomSendExtras } from '../../room-live'
import { liveMessage } from '../live-message'
import type { MessageHandlers, Stop } from '../live-session'

const PAGE = 100
const KEPT_ROOMS = 10
const KEPT_MS = 365 * 24 * 60 * 60_000

/** Also reports when a pending write is confirmed. */
const WITH_PENDING = { includeMetadataChanges: true }

const messageOf = (roomId: string, snapshot: DocumentSnapshot, now: number) =>
  liveMessage(
    roomId,
    snapshot.id,
    snapshot.data({ serverTimestamps: 'estimate' }),
    now,
    snapshot.metadata.hasPendingWrites,
  )

/** The messages of rooms, and their pictures. */
export class StoreMessages {
  /** The unsubscribe functions of the most recently opened rooms, the latest last. */
  private readonly recentSubscriptions = new Map<string, Stop>()

  constructor(
    private readonly db: Firestore,
    private readonly userId: string,
    private readonly clock: Clock,
  ) {}

  subscribe(roomId: string, { batch, error, left }: MessageHandlers): Stop {
    const room = doc(this.db, 'rooms', roomId)
    let stopped = false
    let wasRemoved = false
    const checkMember = (snapshot: DocumentSnapshot) => {
      const isRemoved = snapshot.exists() && fields(snapshot.get('members'))[this.userId] !== true
      if (isRemoved && !wasRemoved && !stopped) left?.()
      wasRemoved = isRemoved
    }
    const stopRoom = onSnapshot(room, checkMember, () => {}) // The message query reports the errors.

    // When a member is removed, the refusal arrives before the changed room document. So read the document here.
    const handleError = async (cause: FirestoreError) => {
      stopRoom()
      if (cause.code === 'permission-denied') {
        await sleep(0) // Wait until the other listener is gone: with it, the library would answer with its old state.
        if (!stopped) await getDocFromServer(room).then(checkMember, () => {}) // The refusal itself is reported below.
      }
      if (!stopped) error(cause)
    }
    // Convert only changed messages: converting a whole page takes longer than sending a message.
    const page: (LiveRoomMessage | null)[] = []
    let isKnown = false
    const changed = (result: QuerySnapshot) => {
      const now = this.clock.now()
      // Without a network the library returns its cache, which is empty for a room that was not open before. Do not
      // report that as an empty room.
      isKnown ||= !result.metadata.fromCache || !result.empty
      if (!isKnown) return
      for (const { oldIndex, newIndex, doc: one } of result.docChanges(WITH_PENDING)) {
        if (oldIndex >= 0) page.splice(oldIndex, 1)
        if (newIndex >= 0) page.splice(newIndex, 0, messageOf(roomId, one, now))
      }
      batch(page.filter((message) => message !== null))
    }
    const stopPage = onSnapshot(
      this.page(roomId, PAGE),
      WITH_PENDING,
      changed,
      (cause) => void handleError(cause),
    )
    this.keepSubscribed(roomId)
    return () => {
      stopped = true
      stopPage()
      stopRoom()
    }
  }

  /**
   * The library drops its cache for rooms without a listener. This keeps one for the latest rooms, so that they open at
   * once when the person returns, also without a network.
   */
  private keepSubscribed(roomId: string): void {
    const forget = () => this.recentSubscriptions.delete(roomId)
    const stop = this.recentSubscriptions.get(roomId) ?? onSnapshot(this.page(roomId, PAGE), () => {}, forget)
    forget()
    this.recentSubscriptions.set(roomId, stop)
    for (const [oldest, stopOldest] of this.recentSubscriptions) {
      if (this.recentSubscriptions.size <= KEPT_ROOMS) return
      this.recentSubscriptions.delete(oldest)
      stopOldest()
    }
  }

  async older(roomId: string, beforeId: string): Promise<LiveRoomMessage[]> {
    const before = await getDoc(this.message(roomId, beforeId))
    return before.exists()
      ? this.messagesIn(roomId, await getDocs(this.page(roomId, PAGE, endBefore(before))))
      : []
  }

  async recent(roomId: string, max = PAGE): Promise<LiveRoomMessage[]> {
    return this.messagesIn(roomId, await getDocsFromServer(this.page(roomId, max)))
  }

  /** Resolves when the store has confirmed the message, and rejects when it has refused it. */
  send(
    roomId: string,
    id: string,
    body: string,
    { images = [], files = [], replyTo }: RoomSendExtras,
  ): Promise<void> {
    const { db, userId: author } = this
    const times = { createdAt: serverTimestamp(), expireAt: Timestamp.fromMillis(this.clock.now() + KEPT_MS) }
    const message = this.message(roomId, id)
    const batch = writeBatch(db).set(message, {
      v: 1,
      kind: 'text',
      author,
      body,
      replyTo: isUuid(replyTo) ? replyTo : null,
      meta: null,
      seq: null,
      ...times,
      ...(images.length > 0 && { images: images.length }),
      ...(files.length > 0 && {
        files: files.map(({ name, size, type, key }) => ({ name, size, type, key })),
      }),
    })
    for (const [index, { type, data, w, h }] of images.entries()) {
      const picture = { author, messageId: id, index, type, data: Bytes.fromBase64String(data), w, h }
      batch.set(this.picture(roomId, id, index), { ...picture, ...times })
    }
    batch.update(doc(db, 'rooms', roomId), { lastMessageAt: serverTimestamp() })
    batch.set(doc(db, 'rooms', roomId, 'reads', author), { at: serverTimestamp(), messageId: id })

    return batch.commit().catch(async (error: unknown) => {
      // An earlier attempt with this id may have reached the server. A pending write in the cache does not prove that.
      const stored = await getDocFromServer(message).catch(() => undefined)
      if (stored?.get('author') !== author || stored.metadata.hasPendingWrites) throw error
    })
  }

  async image(roomId: string, messageId: string, index: number): Promise<RoomImage | null> {
    const { type, data, w, h } = (await getDoc(this.picture(roomId, messageId, index))).data() ?? {}
    return parseRoomImage({ type, data: data instanceof Bytes ? data.toBase64() : undefined, w, h })
  }

  async delete(roomId: string, messageId: string): Promise<void> {
    const message = this.message(roomId, messageId)
    // If the message cannot be read, or not deleted together with its pictures, delete it alone.
    const stored = await getDoc(message).catch(() => undefined)
    const pictures = Math.min(Number(stored?.get('images')) || 0, ROOM_IMAGE_MAX)
    const batch = writeBatch(this.db).delete(message)
    for (let index = 0; index < pictures; index++) batch.delete(this.picture(roomId, messageId, index))
    await batch.commit().catch(() => deleteDoc(message))
  }

  private message(roomId: string, id: string) {
    return doc(this.db, 'rooms', roomId, 'messages', id)
  }

  private picture(roomId: string, messageId: string, index: number) {
    return doc(this.db, 'rooms', roomId, 'images', `${messageId}-${index}`)
  }

  private page(roomId: string, max: number, ...more: QueryConstraint[]) {
    const messages = collection(this.db, 'rooms', roomId, 'messages')
    return query(messages, orderBy('createdAt'), orderBy(documentId()), ...more, limitToLast(max))
  }

  private messagesIn(roomId: string, { docs }: QuerySnapshot): LiveRoomMessage[] {
    const now = this.clock.now()
    return docs.flatMap((one) => messageOf(roomId, one, now) ?? [])
  }
}
