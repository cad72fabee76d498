import { clientMessageId, isUuid } from '@pelmoria/contract'
import { repeat } from '../../core'
import { type LiveSession, type LiveSessionOptions, TYPING_FOR_MS } from './live-session'
import { type RoomMarks, roomSignals } from './room-signals'
import { requestDownload, requestUploads } from './signed-addresses'
import { StoreConnection } from './store-connection'

/** The minimum time between two typing marks in a room. */
const TYPING_EVERY_MS = 3000
/** How often expired typing marks are removed. The store sends no event when one expires. */
const TYPING_CHECK_MS = 2000

/** Opens one session of the cloud's document store for one signed-in person. */
export const startRoomsLive = (options: LiveSessionOptions): LiveSession => {
  const { clock, files } = options
  const connection = new StoreConnection(options)
  /** Waits for the sign-in, and resolves with the client of the store. */
  const signedIn = () => connection.signedIn()
  /** When the last typing mark was written, by room id. */
  const typedAt = new Map<string, number>()
  let pending = 0

  const directText = () => connection.switches.directText && !connection.isOver

  const markTyping = async (roomId: string, on: boolean) => {
    const { rooms } = await signedIn()
    if (on) {
      if (clock.now() - (typedAt.get(roomId) ?? -Infinity) < TYPING_EVERY_MS) return
      typedAt.set(roomId, clock.now())
    } else if (!typedAt.delete(roomId)) return
    await rooms.markTyping(roomId, on)
  }

  return {
    ready: connection.ready,
    close: connection.close,
    onFailed: connection.failures.add,
    failed: () => connection.isOver,
    directText,
    files: () => connection.switches.files && directText() && files !== undefined,
    pending: () => pending,

    older: async (roomId, before) => (await signedIn()).messages.older(roomId, before),
    recent: async (roomId, max) => (await signedIn()).messages.recent(roomId, max),
    image: async (roomId, messageId, index) => (await signedIn()).messages.image(roomId, messageId, index),
    deleteMessage: async (roomId, messageId) => (await signedIn()).messages.delete(roomId, messageId),
    markRead: async (roomId, messageId) => (await signedIn()).rooms.markRead(roomId, messageId),
    // A failure does no harm: a typing mark expires by itself.
    typing: (roomId, on) => void markTyping(roomId, on).catch(() => {}),

    async send(roomId, body, retriedId, extras = {}) {
      if (extras.images?.length && extras.files?.length) throw new Error('images_and_files')
      const { messages, rooms } = await signedIn()
      const id = isUuid(retriedId) ? retriedId : clientMessageId(clock.now())
      // Sending a message also marks the room as read.
      const correctReadTimeIfLate = await rooms.prepareReadMark(roomId, id)
      const acked = messages.send(roomId, id, body, extras).finally(() => pending--)
      acked.then(correctReadTimeIfLate).catch(() => {}) // Do not make the caller wait for this.
      pending++
      typedAt.delete(roomId)
      rooms.markTyping(roomId, false).catch(() => {}) // a typing mark expires by itself
      return { id, acked }
    },

    async fileUploads(roomId, messageId, asked) {
      if (!files || !connection.switches.files) throw new Error('room_files_off')
      await signedIn()
      return requestUploads(files, roomId, messageId, asked)
    },
    async fileUrl(roomId, messageId, index) {
      if (!files) throw new Error('room_files_off')
      await signedIn()
      return requestDownload(files, roomId, messageId, index)
    },

    subscribe: (roomId, handlers) =>
      connection.whenReady(({ messages }) => messages.subscribe(roomId, handlers), handlers.error),
    onRooms: (listener, onError = () => {}) =>
      connection.whenReady(({ rooms }) => rooms.onRooms(listener, onError), onError),

    onTyping: (roomId, listener) =>
      connection.whenReady(({ rooms }) => {
        let marks: { id: string; until: number; end: number }[] = []
        const report = () => listener(marks.filter(({ end }) => end > clock.now()).map(({ id }) => id))
        const stopChecking = repeat(clock, TYPING_CHECK_MS, report)
        const stopMarks = rooms.onTypingMarks(roomId, (current) => {
          // The clock of the person who types may be minutes ahead, so a new mark ends here after its usual time at the
          // latest. A mark that has not changed keeps its end.
          const latest = clock.now() + TYPING_FOR_MS
          marks = current.map(
            (mark) =>
              marks.find(({ id, until }) => id === mark.id && until === mark.until) ?? {
                ...mark,
                end: Math.min(mark.until, latest),
              },
          )
          report()
        })
        return () => {
          stopChecking()
          stopMarks()
        }
      }),

    onSignals: (listener, onAi) =>
      connection.whenReady(({ rooms }) => {
        let previous: Map<string, RoomMarks> | undefined
        const reportChanges = (marks: Map<string, RoomMarks>) => {
          const { signals, ai } = roomSignals(previous ?? marks, marks)
          previous = marks
          for (const signal of signals) listener(signal)
          for (const roomId of ai) onAi?.(roomId)
        }
        return rooms.onMarks(reportChanges, (error) => connection.fail('signals', error))
      }),

    presence: (userIds, listener) =>
      connection.whenReady(
        ({ presence }) => presence?.subscribe([...new Set(userIds.filter(isUuid))], listener) ?? (() => {}),
      ),
  }
}
