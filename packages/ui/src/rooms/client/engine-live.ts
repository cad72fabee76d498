import {
  clientMessageId,
  type EngineClient,
  isUuid,
  type LiveRoomEntry,
  type LiveRoomMessage,
  type LiveWatch,
  PRESENCE_MAX,
  ROOMS_LIVE_UNAVAILABLE,
  type RoomFileEntry,
  type RoomFileRequest,
  type RoomImage,
  type RoomLiveEvent,
  type RoomLiveStatus,
} from '@pelmoria/contract'
import { Listeners } from '../../kit/page-store'

type WatchEvent = Extract<RoomLiveEvent, { watch: string }>

interface MessageHandlers {
  batch: (messages: LiveRoomMessage[]) => void
  error: (error: Error) => void
  left?: () => void
}

/**
 * `acked` resolves when the store has confirmed the message. It rejects when the store refuses it or becomes
 * unavailable.
 */
export interface Sent {
  id: string
  acked: Promise<void>
}

export type LiveClient = ReturnType<typeof engineLive>

const ignore = () => {}

/** The page's client for live rooms, which the engine connects. Create one per page. */
export const engineLive = (client: EngineClient, now: () => number = Date.now) => {
  const pageId = clientMessageId(now()).replaceAll('-', '').slice(12, 28)
  const failureListeners = new Listeners()
  const watches = new Map<string, (event: WatchEvent) => void>()
  const waiters = new Map<string, ((error: string | null) => void)[]>()
  let status: RoomLiveStatus = { on: null, directText: false }
  let canReadStatus = true
  let gotStatusEvent = false
  let outages = 0
  let seq = 0

  const failed = () => !canReadStatus || status.on === false
  const directText = () => status.directText === true && !failed()

  const resolveWaiters = (id: string, error: string | null) => {
    const waiting = waiters.get(id) ?? []
    waiters.delete(id)
    for (const waiter of waiting) waiter(error)
  }

  const changeStatus = (change: () => void) => {
    const before = failed()
    change()
    if (failed()) for (const id of [...waiters.keys()]) resolveWaiters(id, ROOMS_LIVE_UNAVAILABLE)
    if (failed() !== before) failureListeners.notify()
  }
  const setStatus = (next: RoomLiveStatus) =>
    changeStatus(() => {
      if (next.on === false && status.on !== false) outages++
      status = next
    })

  client.onEvent((heardEvent) => {
    if (heardEvent.type !== 'rooms.live') return
    const { event } = heardEvent
    if (event.kind === 'status') {
      gotStatusEvent = true
      setStatus(event)
    } else if (event.kind === 'acked') resolveWaiters(event.id, event.error)
    else watches.get(event.watch)?.(event)
  })
  client.call('rooms.live.status', {}).then(
    (answer) => gotStatusEvent || setStatus(answer),
    () =>
      changeStatus(() => {
        canReadStatus = false
      }),
  )

  const watch = (target: LiveWatch, handle: (event: WatchEvent) => void) => {
    const id = `${pageId}-${++seq}`
    watches.set(id, (event) => {
      if (event.kind === 'error') watches.delete(id)
      handle(event)
    })
    client
      .call('rooms.live.watch', { watch: id, ...target })
      .catch(({ message }: Error) => watches.get(id)?.({ kind: 'error', watch: id, error: message }))
    return () => {
      // A failed call is harmless: the engine removes a page's watches when the page closes.
      if (watches.delete(id)) client.call('rooms.live.unwatch', { watch: id }).catch(ignore)
    }
  }

  const send = async (
    roomId: string,
    body: string,
    resendId?: string,
    images?: RoomImage[],
    files?: RoomFileEntry[],
  ): Promise<Sent> => {
    const id = isUuid(resendId) ? resendId : clientMessageId(now())
    // Register the waiter first: the confirmation may arrive before the call returns.
    const acked = new Promise<void>((resolve, reject) => {
      const waiter = (error: string | null) => (error === null ? resolve() : reject(new Error(error)))
      waiters.set(id, [...(waiters.get(id) ?? []), waiter])
    })
    acked.catch(ignore) // not every caller waits for it
    try {
      await client.call('rooms.live.send', {
        roomId,
        body,
        id,
        ...(images?.length ? { images } : {}),
        ...(files?.length ? { files } : {}),
      })
    } catch (error) {
      resolveWaiters(id, (error as Error).message)
      throw error
    }
    return { id, acked }
  }

  return {
    directText,
    files: () => status.files === true && directText(),
    failed,
    /** Incremented each time the live rooms become unavailable. */
    generation: () => outages,
    /** Calls the listener when the client becomes unavailable and when it recovers. */
    onFailed: failureListeners.subscribe,
    send,
    pending: () => [...waiters.values()].flat().length,
    older: async (roomId: string, before: string) =>
      (await client.call('rooms.live.older', { roomId, before })).messages,
    fileUploads: (roomId: string, messageId: string, files: RoomFileRequest[]) =>
      client.call('rooms.live.fileUploads', {
        roomId,
        messageId,
        files: files.map(({ name, size, type }) => ({ name, size, type })),
      }),
    fileUrl: (roomId: string, messageId: string, index: number) =>
      client.call('rooms.live.fileUrl', { roomId, messageId, index }),
    image: async (roomId: string, messageId: string, index: number) =>
      (await client.call('rooms.live.image', { roomId, messageId, index })).image,
    deleteMessage: async (roomId: string, messageId: string) => {
      await client.call('rooms.live.delete', { roomId, messageId })
    },
    markRead: async (roomId: string, messageId: string | null) => {
      await client.call('rooms.live.read', { roomId, messageId: isUuid(messageId) ? messageId : null })
    },
    typing: (roomId: string, on: boolean) =>
      void client.call('rooms.live.typing', { roomId, on }).catch(ignore), // the mark expires by itself
    subscribe: (roomId: string, { batch, error, left }: MessageHandlers) =>
      watch({ what: 'messages', roomId }, (event) => {
        if (event.kind === 'batch') batch(event.messages)
        else if (event.kind === 'error') error(new Error(event.error))
        else if (event.kind === 'left') left?.()
      }),
    onTyping: (roomId: string, listener: (userIds: string[]) => void) =>
      watch({ what: 'typing', roomId }, (event) => {
        if (event.kind === 'typing') listener(event.userIds)
      }),
    onRooms: (listener: (rooms: LiveRoomEntry[]) => void, onError?: (error: Error) => void) =>
      watch({ what: 'rooms' }, (event) => {
        if (event.kind === 'rooms') listener(event.rooms)
        else if (event.kind === 'error') onError?.(new Error(event.error))
      }),
    presence: (ids: readonly string[], listener: (online: ReadonlySet<string>) => void) => {
      const all = [...new Set(ids)].filter(isUuid)
      const online: string[][] = []
      const stops = Array.from({ length: Math.ceil(all.length / PRESENCE_MAX) }, (_, part) => {
        const userIds = all.slice(part * PRESENCE_MAX, (part + 1) * PRESENCE_MAX)
        return watch({ what: 'presence', userIds }, (event) => {
          if (event.kind !== 'presence') return
          online[part] = event.online
          listener(new Set(online.flat()))
        })
      })
      return () => {
        for (const stop of stops) stop()
      }
    },
  }
}
