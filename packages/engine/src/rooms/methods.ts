/*
 * Answers the room requests by method name, with one table for plain server calls and one for the
 * live rooms. A live handler checks ids, sizes and counts with the helpers at the end, and a
 * failed check throws through `refuse` with a short code as its message. Without a server, the
 * state queries and `unwatch` still answer, and the other methods refuse.
 */
import {
  isUuid,
  type LiveWatch,
  PRESENCE_MAX,
  parseRoomFiles,
  parseRoomImages,
  ROOM_BODY_MAX,
  ROOM_FILE_BYTES,
  ROOM_FILE_MAX,
  ROOM_FNS,
  ROOM_IMAGE_MAX,
  ROOM_LIVE_OFF,
  ROOMS_LIVE_UNAVAILABLE,
  type RoomFileRequest,
  type RoomLiveMethods,
  type RoomMethods,
  SIGN_IN_FIRST,
} from '@pelmoria/contract'
import type { Handlers } from '../core'
import { rethrowReadable } from './refusals'
import type { RoomLive } from './room-live'
import type { RoomServer } from './room-server'

const OK = { ok: true } as const

export const roomMethods = (server: RoomServer | undefined): Handlers<RoomMethods> => ({
  'rooms.me': () => server?.me() ?? { userId: null, pcId: null },
  'rooms.call': async ({ fn, args }) => {
    // The types do not bind a caller at run time, so a name outside the list, such as "ai_claim",
    // stops here before it reaches the server.
    if (!ROOM_FNS.includes(fn)) refuse(`unknown room function: ${fn}`)
    // `refuse` throws anyway; the `return` lets the compiler treat `server` as defined below.
    if (!server?.me()) return refuse(SIGN_IN_FIRST)
    return { result: await server.call(fn, args ?? {}).catch(rethrowReadable) }
  },
})

export const roomLiveMethods = (server: RoomServer | undefined): Handlers<RoomLiveMethods> => {
  // Evaluated at each call, because the person can sign in or out while the table stays in use.
  const live = (): RoomLive => (server?.me() && server.live) || refuse(ROOMS_LIVE_UNAVAILABLE)
  return {
    'rooms.live.status': () => server?.live?.status() ?? ROOM_LIVE_OFF,
    'rooms.live.watch': (p) => {
      live().watch(watchId(p.watch), parseWatch(p))
      return OK
    },
    'rooms.live.unwatch': ({ watch }) => {
      // Does not go through `live`, so ending a subscription after a sign-out succeeds instead of
      // being refused.
      server?.live?.unwatch(watchId(watch))
      return OK
    },
    'rooms.live.older': async ({ roomId, before }) => ({
      messages: await live().older(uuid(roomId), uuid(before)),
    }),
    'rooms.live.send': (p) => {
      const images = parseRoomImages(p.images) ?? undefined
      const roomId = uuid(p.roomId)
      const id = uuid(p.id)
      // Both ids must be valid first, since the file check uses them. Null from it means refused,
      // while undefined means that no files were given.
      const files = p.files === undefined ? undefined : parseRoomFiles(p.files, roomId, id)
      if (files === null || (files && images)) return refuse('bad_files')
      // An empty body is accepted only together with images or files.
      if (!isText(p.body, ROOM_BODY_MAX) || !(p.body || images || files)) refuse('bad_body')
      // `replyTo` and `note` are left out deliberately: what a caller sends under these names must
      // not reach the room.
      return live().send(roomId, p.body, id, { images, files })
    },
    'rooms.live.fileUploads': ({ roomId, messageId, files }) => {
      const asked = checkFileRequests(files)
      return live().fileUploads(uuid(roomId), uuid(messageId), asked)
    },
    'rooms.live.fileUrl': ({ roomId, messageId, index }) => {
      // Indexes start at 0, so the highest one is the maximum count less one.
      if (!isCount(index, ROOM_FILE_MAX - 1)) refuse('bad_index')
      return live().fileUrl(uuid(roomId), uuid(messageId), index)
    },
    'rooms.live.image': async ({ roomId, messageId, index }) => {
      if (!isCount(index, ROOM_IMAGE_MAX - 1)) refuse('bad_index')
      return { image: await live().image(uuid(roomId), uuid(messageId), index) }
    },
    'rooms.live.delete': async ({ roomId, messageId }) => {
      await live().deleteMessage(uuid(roomId), uuid(messageId))
      return OK
    },
    'rooms.live.read': async ({ roomId, messageId }) => {
      await live().markRead(uuid(roomId), messageId === null ? null : uuid(messageId))
      return OK
    },
    'rooms.live.typing': ({ roomId, on }) => {
      // Anything but a real `true` counts as having stopped typing.
      live().typing(uuid(roomId), on === true)
      return OK
    },
  }
}

const refuse = (code: string): never => {
  throw new Error(code)
}

/**
 * `length` counts UTF-16 units, so an emoji can use up two or more of `max`.
 */
const isText = (value: unknown, max: number): boolean => typeof value === 'string' && value.length <= max
const isCount = (value: number, max: number): boolean => Number.isInteger(value) && value >= 0 && value <= max

const uuid = (value: unknown): string => (isUuid(value) ? value : refuse('bad_id'))

const watchId = (value: unknown): string =>
  typeof value === 'string' && /^[\w-]{1,64}$/.test(value) ? value : refuse('bad_watch')

/**
 * Builds a new object with just the fields of its kind, so extra ones are dropped. An empty
 * `userIds` list is allowed.
 */
const parseWatch = (watch: LiveWatch): LiveWatch => {
  switch (watch.what) {
    case 'rooms':
      return { what: watch.what }
    case 'presence':
      if (!Array.isArray(watch.userIds) || watch.userIds.length > PRESENCE_MAX) refuse('bad_ids')
      return { what: watch.what, userIds: watch.userIds.map(uuid) }
    case 'messages':
    case 'typing':
      return { what: watch.what, roomId: uuid(watch.roomId) }
    default:
      return refuse('bad_watch')
  }
}

const checkFileRequests = (files: RoomFileRequest[]): RoomFileRequest[] => {
  if (!Array.isArray(files) || files.length < 1 || files.length > ROOM_FILE_MAX) refuse('bad_files')
  // For a null entry `file?.name` is undefined, so the first check fails and `file.size` is not
  // touched.
  return files.map((file) =>
    isText(file?.name, 4096) && isCount(file.size, ROOM_FILE_BYTES) && isText(file.type, 255)
      ? { name: file.name, size: file.size, type: file.type }
      : refuse('bad_files'),
  )
}
