/*
 * Lets an agent list the person's rooms, post to one and save a file from one. Each call first
 * passes the sign-in check, then works with plain strings: a returned string becomes the tool's
 * result, and a thrown error's text becomes its error result. Posting and saving both resolve the
 * room by name through `findRoom`. Plain messages go through `server.call`, while messages with
 * files and downloads need the live connection.
 */
import {
  clientMessageId,
  mentionsAi,
  type Room,
  type RoomFileEntry,
  roomFileName,
  roomFileSize,
  roomFilesExpired,
  typeOfName,
} from '@pelmoria/contract'
import { type Clock, errorText } from '../../core'
import { toolServer } from '../../tool-servers'
import { putFile, readSized, sendAndConfirm } from '../file-transfer'
import { fileList, type SentFile } from '../files/file-card'
import { checkRoomFile, ROOM_FILE_WHY } from '../files/posted-files'
import { isRefusal } from '../refusals'
import type { RoomServer } from '../room-server'
import { ROOMS_SERVER } from '../server-names'
import { roomFilesDir } from './declared-tools'
import { roomLabel, roomsNamed } from './rooms-named'
import { saveNew } from './save-new'
import { ROOMS_MCP_COPY as COPY, FIELD_TEXTS, ROOMS_INSTRUCTIONS, TOOL_TEXTS } from './texts'
import { pathList, toolAnswer } from './tool-answer'

const ROOM_POST_MAX = 4000

interface RoomToolDeps {
  server: RoomServer
  cwd: string
  home: string
  isSecret(path: string): boolean
  clock: Clock
  /** Aborts a transfer when the engine stops. */
  signal: AbortSignal
}

/** The tools with which the person's own conversations reach their team rooms. */
export const roomsMcpFor = (deps: RoomToolDeps) =>
  toolServer(ROOMS_SERVER, ROOMS_INSTRUCTIONS, ({ tool, z }) => {
    const room = z.string().min(1).max(200).describe(FIELD_TEXTS.room)
    // The maximum length is only described to the agent here. `postToRoom` enforces it on the
    // trimmed body, so that the agent gets the tool's own error text.
    const post = {
      room,
      body: z.string().meta({ maxLength: ROOM_POST_MAX, description: FIELD_TEXTS.body }),
      files: pathList(z, FIELD_TEXTS.files).optional(),
    }
    const get = { room, name: z.string().min(1).max(255).describe(FIELD_TEXTS.name) }
    // The work starts only when someone is signed in. The refusal is a rejected promise and not a
    // throw, since `toolAnswer` turns only rejections into error results.
    const signedIn = (work: () => Promise<string>) =>
      toolAnswer(deps.server.me() ? work() : Promise.reject(new Error(COPY.signedOut)))
    return [
      tool('room_list', TOOL_TEXTS.room_list, {}, () => signedIn(() => listRooms(deps))),
      tool('room_post', TOOL_TEXTS.room_post, post, (input) => signedIn(() => postToRoom(deps, input))),
      tool('room_file_get', TOOL_TEXTS.room_file_get, get, (input) => signedIn(() => getFile(deps, input))),
    ]
  })

const allRooms = async ({ server }: RoomToolDeps): Promise<Room[]> => {
  const rooms = await server.call('room_list', {})
  return Array.isArray(rooms) ? rooms : []
}

/**
 * Succeeds only with exactly one match, so a message never goes to a guessed room. With two
 * matches, `others` holds one and the error reports 1 + 1 = 2.
 */
const findRoom = async (deps: RoomToolDeps, query: string): Promise<Room> => {
  const [room, ...others] = roomsNamed(await allRooms(deps), query)
  if (!room) throw new Error(COPY.noRoom(query))
  if (others.length > 0) throw new Error(COPY.ambiguous(query, others.length + 1))
  return room
}

const listRooms = async (deps: RoomToolDeps): Promise<string> => {
  const rooms = (await allRooms(deps)).map((room) => {
    const { repo = null, members, lastMessageAt = null } = room
    return { name: roomLabel(room), repo, members, lastMessageAt }
  })
  return JSON.stringify(rooms, null, 1)
}

const postToRoom = async (deps: RoomToolDeps, input: { room: string; body: string; files?: string[] }) => {
  const body = input.body.trim()
  // Without `files` the list is empty and the post is text only. A falsy result of `fileList`
  // means that the given list was not acceptable.
  const named = input.files ? fileList(input.files) : []
  if (!named) throw new Error(COPY.badFile('files', COPY.notAList))
  if (body === '' && named.length === 0) throw new Error(COPY.empty)
  if (body.length > ROOM_POST_MAX) throw new Error(COPY.tooLong)
  if (mentionsAi(body)) throw new Error(COPY.callsAi)
  // Every path is checked before the first request to the server. One bad file therefore fails the
  // whole post while nothing has been sent.
  const files = named.map((given) => {
    const file = checkRoomFile(given, deps)
    if (!file.ok) throw new Error(COPY.badFile(given, ROOM_FILE_WHY[file.why]))
    return file
  })

  const room = await findRoom(deps, input.room)
  if (files.length > 0)
    return postFiles(deps, room, body, files).catch(reword('room_files_off', COPY.filesOff))
  await deps.server.call('room_send', { room: room.id, body }).catch((error: unknown) => {
    // The message may have been posted. Say so, since the agent would post it again after a plain failure.
    throw isRefusal(error) ? error : new Error(COPY.notConfirmed(roomLabel(room)))
  })
  return COPY.posted(roomLabel(room))
}

const postFiles = async (
  deps: RoomToolDeps,
  room: Room,
  body: string,
  files: SentFile[],
): Promise<string> => {
  const { live } = deps.server
  if (!live?.status().files) throw new Error(COPY.filesOff)
  // The same id goes into the slot request and the final message, which ties the uploads to that
  // message.
  const id = clientMessageId(deps.clock.now())
  const asked = files.map(({ name, size }) => ({ name, size, type: typeOfName(name) }))
  const slots = await live.fileUploads(room.id, id, asked)
  // Slots are matched to files by position, so `asked` must keep the order of `files`. The message
  // is sent only after the last upload, so a file that fails here leaves no message in the room.
  for (const [index, { real, name, size }] of files.entries()) {
    // The size comes from the earlier check. A file that no longer fits it is reported as changed.
    const read = await readSized(real, size)
    if (!read) throw new Error(COPY.changed(name))
    const refusal = await putFile(slots.uploads[index], read.bytes, deps.signal)
    if (refusal !== null) throw new Error(COPY.uploadFailed(name))
  }

  // A missing `ack` leaves the outcome open, while an `ack` with an error is a definite refusal.
  // The two need different texts, because only the first message may already be in the room.
  const ack = await sendAndConfirm(live, { roomId: room.id, id, body, files: slots.files }, deps)
  if (!ack) throw new Error(COPY.notConfirmed(roomLabel(room)))
  if (ack.error !== null) throw new Error(COPY.refused(ack.error))
  return COPY.postedFiles(
    roomLabel(room),
    slots.files.map(({ name }) => name),
  )
}

const getFile = async (deps: RoomToolDeps, { room: query, name }: { room: string; name: string }) => {
  const { live } = deps.server
  if (!live?.status().on) throw new Error(COPY.filesOff)
  const room = await findRoom(deps, query)
  // Walks the recent messages from the end of the list, so the later one wins when two carry the
  // same file name. An expired match ends the search with an error instead of falling back to an
  // earlier message.
  for (const { id, createdAt, files = [] } of (await live.recent(room.id)).toReversed()) {
    // The position is kept because `fileUrl` addresses a file by its index in the message. Without
    // a match it is -1, `files[-1]` is undefined and the loop goes on.
    const index = files.findIndex((file) => file.name === roomFileName(name))
    const file = files[index]
    if (!file) continue
    if (roomFilesExpired(createdAt, deps.clock.now())) throw new Error(COPY.expired(name))
    const { url } = await live.fileUrl(room.id, id, index).catch(reword('expired', COPY.expired(name)))
    const pieces = await download(url, file, deps.signal)
    return COPY.saved(
      await saveNew(roomFilesDir(deps.home), roomFileName(name), pieces),
      roomFileSize(file.size),
    )
  }
  throw new Error(COPY.noFile(roomLabel(room), name))
}

const download = async (url: string, { name, size }: RoomFileEntry, signal: AbortSignal) => {
  // With `redirect: 'error'` the request fails if the address redirects, instead of following it
  // elsewhere.
  const response = await fetch(url, { redirect: 'error', signal })
  if (!response.ok) {
    await response.body?.cancel()
    throw new Error(response.status === 404 ? COPY.expired(name) : COPY.uploadFailed(name))
  }
  const pieces: Uint8Array[] = []
  let length = 0
  for await (const piece of response.body ?? []) {
    pieces.push(piece)
    length += piece.length
    // Stops reading once the announced size is exceeded. With size 10 and pieces of 6 bytes, the
    // second makes 12 and ends the loop, so at most one piece too many is held in memory.
    if (length > size) break
  }
  // Catches bodies that are too short as well as too long. Nothing has been written to disk yet,
  // so no partial file is left behind.
  if (length !== size) throw new Error(COPY.changed(name))
  return pieces
}

/** Replaces an error code of the live service by a text. */
const reword =
  (code: string, text: string) =>
  (error: unknown): never => {
    // Other errors pass through unchanged. Since this never returns, `.catch(reword(...))` keeps
    // the result type of the promise.
    throw errorText(error) === code ? new Error(text) : error
  }
