import {
  mentionsAi,
  ROOM_TABLES as RESYNC,
  ROOM_LIVE_OFF,
  ROOMS_LIVE_UNAVAILABLE,
  type RoomChangeKind,
  type RoomLiveEvent,
  type RoomLiveStatus,
  type RoomTable,
} from '@pelmoria/contract'
import { type Clock, Listeners, systemClock, type Timer } from '../../core'
import type { RoomLive } from '../room-live'
import type { LiveSession, LiveSessionOptions } from './live-session'
import { LiveWatches } from './live-watches'
import { startRoomsLive } from './start-rooms-live'
import { shortError } from './store-connection'

const RETRY_MS = 5 * 60_000
const RETRY_MAX_MS = 60 * 60_000
/** The wait before a retry when the cloud cannot be reached, such as at a start without a network. It does not grow. */
const OFFLINE_RETRY_MS = 30_000

const TABLE: Record<RoomChangeKind, RoomTable> = {
  messages: 'messages',
  members: 'room_members',
  approvals: 'room_approvals',
  documents: 'documents',
  rooms: 'room_members',
}

interface RoomLiveOptions
  extends Pick<LiveSessionOptions, 'config' | 'token' | 'files' | 'emulators' | 'configEveryMs'> {
  /** Null while signed out. */
  userId(): string | null
  log(line: string): void
  start?(options: LiveSessionOptions): LiveSession
  clock?: Clock
}

/** Keeps one live session open for the signed-in person. After a failure it starts a new one, with a growing wait. */
export const createRoomLive = ({
  userId,
  log,
  start = startRoomsLive,
  clock = systemClock,
  ...sessionOptions
}: RoomLiveOptions): RoomLive => {
  const events = new Listeners<[RoomLiveEvent]>()
  const signals = new Listeners<[RoomTable, string | null]>()
  const liveListeners = new Listeners<[boolean]>()
  const watches = new LiveWatches((event) => events.emit(event))
  let status = ROOM_LIVE_OFF
  /** The person to whom the session or the pending retry belongs. */
  let user: string | null = null
  let session: LiveSession | undefined
  let retry: Timer | undefined
  let retryMs = RETRY_MS
  let isReachable = true
  let closing: Promise<unknown> = Promise.resolve()
  let stopped = false

  const setStatus = (on: RoomLiveStatus['on'], directText = false, files = false) => {
    const before = status
    status = { on, directText, ...(files && { files }) }
    if (before.on === on && before.directText === directText && before.files === status.files) return
    events.emit({ kind: 'status', ...status })
    if ((before.on === true) === (on === true)) return
    liveListeners.emit(on === true)
    // Reload everything: changes may be lost in the switch between the live session and the cloud's change stream.
    for (const table of RESYNC) signals.emit(table, null)
  }

  const config = async () => {
    try {
      const answer = await sessionOptions.config()
      isReachable = true
      return answer
    } catch (error) {
      isReachable = false
      throw error
    }
  }

  const startSession = (owner: string) => {
    const newSession: LiveSession = start({
      ...sessionOptions,
      config,
      userId: owner,
      clock,
      log: (record) => log(JSON.stringify(record)),
      onDirectText: (directText, files) => {
        if (session !== newSession) return
        setStatus(status.on, directText, directText && files && sessionOptions.files !== undefined)
      },
    })
    session = newSession
    // Without a network the status stays: a change would clear the messages on the screens at each retry.
    if (isReachable) setStatus(null)
    newSession.onFailed(() => {
      if (session !== newSession) return
      endSession()
      scheduleRetry()
    })
    void newSession.ready.then((running) => {
      if (!running || session !== newSession || newSession.failed()) return
      retryMs = RETRY_MS
      newSession.onSignals(
        ({ what, roomId }) => signals.emit(TABLE[what], roomId),
        (roomId) => signals.emit('ai_requests', roomId),
      )
      setStatus(true, newSession.directText(), newSession.files())
    })
  }

  /** Closes all subscriptions without an event for each: pages learn it from the changed status. */
  const endSession = () => {
    const ended = session
    session = undefined
    watches.clear()
    closing = Promise.allSettled([closing, ended?.close()])
    setStatus(false)
  }

  const scheduleRetry = () => {
    const again = () => {
      retry = undefined
      refresh()
    }
    retry = clock.setTimeout(again, isReachable ? retryMs : OFFLINE_RETRY_MS)
    retry.unref?.()
    if (isReachable) retryMs = Math.min(retryMs * 2, RETRY_MAX_MS)
  }

  const cancelRetry = () => {
    if (retry) clock.clearTimeout(retry)
    retry = undefined
    retryMs = RETRY_MS
  }

  const refresh = () => {
    if (stopped) return
    if (user !== userId()) {
      user = userId()
      cancelRetry()
      endSession()
    }
    if (user !== null && !session && !retry) startSession(user)
  }

  const requireSession = (): LiveSession => {
    if (!session) throw new Error(ROOMS_LIVE_UNAVAILABLE)
    return session
  }

  return {
    refresh,
    status: () => status,
    onEvent: events.add,
    onSignal: signals.add,
    onLive: liveListeners.add,
    watch: (id, watch) => watches.add(id, watch, session),
    unwatch: (id) => watches.remove(id),
    older: async (roomId, before) => requireSession().older(roomId, before),
    recent: async (roomId, max) => requireSession().recent(roomId, max),
    image: async (roomId, messageId, index) => requireSession().image(roomId, messageId, index),
    fileUrl: async (roomId, messageId, index) => requireSession().fileUrl(roomId, messageId, index),
    markRead: async (roomId, messageId) => requireSession().markRead(roomId, messageId),
    typing: (roomId, on) => session?.typing(roomId, on),

    async deleteMessage(roomId, messageId) {
      await requireSession().deleteMessage(roomId, messageId)
      signals.emit('messages', roomId) // The room's document, from which other changes are noticed, stays the same.
    },

    async fileUploads(roomId, messageId, files) {
      const running = requireSession()
      if (!status.files) throw new Error('room_files_off')
      return running.fileUploads(roomId, messageId, files)
    },

    async send(roomId, body, retriedId, extras = {}) {
      // Only the room server can create an AI request, so a text that calls the AI must be sent through it.
      if (!extras.note && mentionsAi(body)) throw new Error('mentions_ai')
      if (!status.directText) throw new Error('direct_text_off')
      if (extras.files?.length && !status.files) throw new Error('room_files_off')
      const { id, acked } = await requireSession().send(roomId, body, retriedId, extras)
      const acknowledge = (error: string | null) => events.emit({ kind: 'acked', id, error })
      acked.then(
        () => acknowledge(null),
        (error: unknown) => acknowledge(shortError(error)),
      )
      return { id }
    },

    async stop() {
      stopped = true
      cancelRetry()
      endSession()
      await closing
    },
  }
}
