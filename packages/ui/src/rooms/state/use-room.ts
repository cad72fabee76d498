import {
  type LiveRoomMessage,
  ROOMS_LIVE_UNAVAILABLE,
  type RoomDocument,
  type RoomImage,
  type RoomMember,
  type RoomMessageView,
} from '@pelmoria/contract'
import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { useInterval, usePageStore, useSubscription, useTimeout, useWindowEvent } from '../../kit'
import type { LiveClient } from '../client/engine-live'
import type { PutFile } from '../client/put-room-file'
import type { RoomsApi } from '../client/rooms-api'
import { ROOM } from '../texts'
import { approvalIdOf, type Cards, messageViews } from './message-view'
import { outboxOf } from './unfinished'
import { useLive } from './use-live'
import { useReloading } from './use-reloading'

/** No event reports that a member's PC goes online or offline, so the members are loaded again this often. */
const MEMBER_RELOAD_MS = 60_000
const NO_CARDS: Cards = new Map()
const CARDS_RETRY_MS = 10_000

export type RoomState = ReturnType<typeof useRoom>

/** One room. It is updated live where possible, else loaded from the room server after each change. */
export const useRoom = (rooms: RoomsApi, roomId: string, me: string | null) => {
  const session = useLive(rooms)
  const { live, newestMessages, left } = useNewestMessages(rooms, session, roomId)
  const serverMessages = useReloading<RoomMessageView[]>(
    rooms,
    roomId,
    ['messages', 'approvals', 'documents'],
    () => rooms.messages(roomId),
    [],
    !live,
  )
  const members = useReloading<RoomMember[]>(rooms, roomId, ['members'], () => rooms.members(roomId), [])
  const documents = useReloading<RoomDocument[]>(
    rooms,
    roomId,
    ['documents'],
    () => rooms.documents(roomId),
    [],
  )
  const { cards, reloadCards } = useCards(rooms, roomId, live !== null, newestMessages)
  const outbox = outboxOf(rooms, me, roomId)
  const unsent = usePageStore(outbox).entries

  useInterval(members.reload, MEMBER_RELOAD_MS)
  useWindowEvent('offline', outbox.failPending)

  const views = useMemo(() => {
    const names = new Map(members.value.map(({ userId, name }) => [userId, name]))
    return messageViews(newestMessages ?? [], [...unsent.values()], { me, names, cards })
  }, [newestMessages, unsent, me, members.value, cards])

  // A message that was not confirmed before the live connection ended counts as failed. Once it is among the room's
  // messages, it has arrived after all.
  useEffect(() => {
    outbox.newest = Date.parse(newestMessages?.at(-1)?.createdAt ?? '') || 0
    const arrived = new Set(newestMessages?.flatMap(({ id, pending }) => (pending ? [] : id)))
    for (const id of arrived) if (unsent.get(id)?.state === 'failed') outbox.drop(id)
    if (outbox.restored?.ids.every((id) => arrived.has(id))) outbox.restored.undo()
  }, [newestMessages, unsent, outbox])

  const imageOf = useCallback(
    async (messageId: string, index: number) =>
      unsent.get(messageId)?.images?.[index] ?? session?.image(roomId, messageId, index) ?? null,
    [session, roomId, unsent],
  )

  /** Passes the address of a message's file to `open`. */
  const fileOf = useCallback(
    async (messageId: string, index: number, open: (url: string, name: string) => unknown) => {
      if (!live) throw new Error('room_files_off')
      const { url, name } = await live.fileUrl(roomId, messageId, index)
      await open(url, name)
    },
    [live, roomId],
  )

  const retry = useCallback(
    async (messageId: string) => {
      if (live) await outbox.retry(live, messageId)
    },
    [live, outbox],
  )

  const remove = useCallback(
    async (messageId: string) => {
      const unconfirmed = outbox.drop(messageId)
      await live?.deleteMessage(roomId, messageId).catch((error: unknown) => {
        if (!unconfirmed) throw error // an unconfirmed message may not be in the room at all
      })
    },
    [live, outbox, roomId],
  )

  return {
    messages: live
      ? {
          ...serverMessages,
          value: views,
          error: null,
          reload: reloadCards,
          loaded: newestMessages !== undefined,
          live: true,
        }
      : { ...serverMessages, live: false },
    members,
    documents,
    /** The live client; null if the subscription to this room has failed. */
    live,
    /** The live client whenever it is available, even if this room's subscription has failed. */
    session,
    left,
    imageOf,
    sendDirect: async (body: string, images?: RoomImage[]) => {
      if (!live) throw new Error(ROOMS_LIVE_UNAVAILABLE)
      await outbox.sendDirect(live, roomId, body, images)
    },
    sendFiles: async (body: string, files: File[], { wait, put }: { wait?: boolean; put?: PutFile } = {}) => {
      if (!live) throw new Error(ROOM.filesOff)
      const delivered = outbox.sendFiles(live, roomId, body, files, put)
      if (wait && !(await delivered)) throw new Error(ROOM.filesNotUp)
    },
    retry,
    remove,
    fileOf,
  }
}

/**
 * The newest messages of a room. After its subscription fails, `live` is null until the client reconnects or the
 * members change.
 */
const useNewestMessages = (rooms: RoomsApi, session: LiveClient | null, roomId: string) => {
  type Subscription = { session: LiveClient; roomId: string }
  const [batch, setBatch] = useState<{ roomId: string; messages: LiveRoomMessage[] }>()
  const [failedSubscription, setFailedSubscription] = useState<Subscription>()
  const [left, setLeft] = useState<Subscription>()
  const isCurrent = (mark?: Subscription) => mark?.session === session && mark.roomId === roomId
  const live = isCurrent(failedSubscription) ? null : session

  useEffect(
    () =>
      live?.subscribe(roomId, {
        batch: (messages) => {
          setBatch({ roomId, messages })
          setLeft(undefined)
        },
        error: () => setFailedSubscription({ session: live, roomId }),
        left: () => setLeft({ session: live, roomId }),
      }),
    [live, roomId],
  )
  // Subscribe again when the members change: the person may have been removed and added back.
  useSubscription(rooms.onChange, (change) => {
    if (change.what === 'members' && (change.roomId ?? roomId) === roomId) setFailedSubscription(undefined)
  })
  const newestMessages = batch?.roomId === roomId ? batch.messages : undefined
  return { live, newestMessages, left: isCurrent(left) }
}

/** The approval cards of a live room, which only the room server has. */
const useCards = (rooms: RoomsApi, roomId: string, live: boolean, batch?: LiveRoomMessage[]) => {
  const [loaded, setLoaded] = useState({ roomId, cards: NO_CARDS })
  const cards = loaded.roomId === roomId ? loaded.cards : NO_CARDS
  const loads = useRef({ lastStarted: 0, lastShown: 0, requestedIds: new Set<string>() })
  const [failures, setFailures] = useState(0)

  const reloadCards = useCallback(() => {
    const number = ++loads.current.lastStarted
    rooms.messages(roomId).then(
      (messages) => {
        if (number < loads.current.lastShown) return
        loads.current.lastShown = number
        const found = messages.flatMap(({ approval }) => (approval ? [[approval.id, approval] as const] : []))
        setLoaded({ roomId, cards: new Map(found) })
      },
      () => setFailures((count) => count + 1),
    )
  }, [rooms, roomId])

  // Try again: without its card nobody could decide the approval for which the AI waits.
  useTimeout(reloadCards, CARDS_RETRY_MS, live && failures)

  useSubscription(live ? rooms.onChange : undefined, (change) => {
    if (change.what === 'approvals' && (change.roomId ?? roomId) === roomId) reloadCards()
  })

  useEffect(() => {
    const requestedIds = loads.current.requestedIds
    const missing = (batch ?? [])
      .flatMap((message) => approvalIdOf(message) ?? [])
      .filter((id) => !cards.has(id) && !requestedIds.has(id))
    for (const id of missing) requestedIds.add(id)
    if (missing.length > 0) reloadCards()
  }, [batch, cards, reloadCards])

  return { cards, reloadCards }
}
