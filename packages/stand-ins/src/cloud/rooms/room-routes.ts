/*
 * Serves the client configuration and hands out the short-lived tokens with which clients reach
 * the document store and the file storage. For files, a client first asks for upload URLs under a
 * message id that is not in use yet. Downloads then read the file list from the stored message, so
 * they work only once that message exists.
 */
import {
  isUuid,
  parseRoomFiles,
  type RoomFileEntry,
  type RoomFileRequest,
  roomFileName,
  roomFilesExpired,
} from '@pelmoria/contract'
import { AUTH } from '../auth-routes'
import { Refusal, type Request, type Routes } from '../http'
import type { CloudState } from '../state'
import { membersOf } from './documents'
import { PROJECT_ID } from './store-wire'

const ADDRESS_LIFE_MS = 15 * 60_000
/** The client library accepts only configurations in this format, even when it connects to another host. */
const STORE = {
  apiKey: 'stand-in-key',
  projectId: PROJECT_ID,
  databaseURL: `https://${PROJECT_ID}.firebaseio.com`,
}

/**
 * The return type `never` lets this stand after `??`. Calls that must narrow a type for the lines
 * below are written with `return`.
 */
const refuse = (status: number, code: string): never => {
  throw new Refusal(status, { code })
}

/** Routes for the configuration, the store's tokens, and signed URLs of room files. */
export const roomRoutes = ({ settings, accounts, rooms }: CloudState): Routes => {
  // `storageOrigin` is not taken out here, because it is set only once the storage server listens.
  // `signedUrl` reads it at each call.
  const { documents, grants, customTokens } = rooms
  const signedUrl = (method: 'GET' | 'PUT', file: RoomFileEntry) =>
    `${rooms.storageOrigin}/${file.key}?signature=${grants.issue({ method, file }, ADDRESS_LIFE_MS).token}`
  /** Returns the message that a request names; throws unless the caller is a member of its room. */
  const messageOf = (request: Request) => {
    const { userId } = accounts.caller(request)
    const { room, message } = request.body
    // Both ids become parts of a document path and of file keys, so their format is checked before
    // they are used.
    if (!isUuid(room) || !isUuid(message)) return refuse(400, 'bad_request')
    if (!membersOf(documents, room)[userId]) refuse(403, 'not_member')
    return { room, message, existing: documents.get(`rooms/${room}/messages/${message}`) }
  }

  return {
    'GET /v1/config': () => ({
      firebase: settings.liveRooms ? STORE : null,
      rooms: { directText: settings.directText, files: settings.roomFiles },
    }),
    [`POST ${AUTH}/firestore-token`]: (request) => {
      const { userId } = accounts.caller(request)
      return { token: customTokens.issue(userId).token, userId }
    },
    'POST /v1/rooms/files/upload': (request) => {
      const { room, message, existing } = messageOf(request)
      if (!settings.roomFiles) refuse(403, 'room_files_off')
      if (existing) refuse(409, 'message_exists')
      // Keys come from the ids and the position, never from the file's name. The second file of a
      // message gets a key that ends in "/1".
      const entries = (request.body.files as RoomFileRequest[]).map(({ name, size, type }, index) => ({
        name: roomFileName(name),
        size,
        type: type || 'application/octet-stream',
        key: `rooms/${room}/${message}/${index}`,
      }))
      const files = parseRoomFiles(entries, room, message) ?? refuse(400, 'bad_files')
      // In HTTP, `if-none-match: *` asks for a write only if nothing is stored at that address
      // yet.
      const uploads = files.map((file) => ({
        url: signedUrl('PUT', file),
        headers: { 'content-type': file.type, 'if-none-match': '*' },
      }))
      return { files, uploads }
    },
    'POST /v1/rooms/files/download': (request) => {
      const { room, message, existing } = messageOf(request)
      // Clients write messages themselves, so the stored list is parsed again. A missing index
      // becomes NaN, finds no file and ends in 404.
      const file = parseRoomFiles(existing?.data.files, room, message)?.[Number(request.body.index)]
      if (!existing || !file) return refuse(404, 'not_found')
      // Compares with the store's clock, which also set the creation time, and not with the system
      // clock.
      if (roomFilesExpired(existing.created.iso, documents.now())) refuse(410, 'expired')
      return { url: signedUrl('GET', file), name: file.name }
    },
  }
}
