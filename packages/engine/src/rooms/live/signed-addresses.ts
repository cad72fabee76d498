// Requests upload and download addresses of the object storage from the cloud, and checks its answers.
import {
  fields,
  isRecord,
  isUuid,
  parseRoomFiles,
  ROOM_FILE_MAX,
  type RoomDownload,
  type RoomFileRequest,
  type RoomUploads,
  records,
} from '@pelmoria/contract'
import type { RoomFilesCall } from './live-session'

/**
 * The slash after the origin ends the host. Without it, a longer host that begins with the same
 * text would pass, and so would the origin followed by `@` and another host.
 */
const isStorageAddress = (url: unknown, { origin }: RoomFilesCall): url is string =>
  typeof url === 'string' && url.startsWith(`${origin}/`)

const isTextMap = (value: unknown): value is Record<string, string> =>
  isRecord(value) && Object.values(value).every((entry) => typeof entry === 'string')

export const requestUploads = async (
  storage: RoomFilesCall,
  room: string,
  message: string,
  asked: RoomFileRequest[],
): Promise<RoomUploads> => {
  // Refused before the cloud is called; an empty list counts as a bad request too.
  if (!isUuid(room) || !isUuid(message) || asked.length < 1 || asked.length > ROOM_FILE_MAX) {
    throw new Error('bad_request')
  }
  // Copies just these three fields, so anything else on the caller's objects stays here.
  const body = { room, message, files: asked.map(({ name, size, type }) => ({ name, size, type })) }
  const answer = fields(await storage.call('upload', body))
  const files = parseRoomFiles(answer.files, room, message)
  // An unfit slot is dropped here, and the count then gives it away: two files asked and one slot
  // left is refused as a whole.
  const uploads = records(answer.uploads).flatMap(({ url, headers }) =>
    isStorageAddress(url, storage) && isTextMap(headers) ? { url, headers } : [],
  )
  const complete = files?.length === asked.length && uploads.length === asked.length
  // Sizes are compared by position, so the answer must keep the order of the request.
  if (!complete || files.some(({ size }, index) => size !== asked[index]?.size)) throw new Error('bad_answer')
  return { files, uploads }
}

export const requestDownload = async (
  storage: RoomFilesCall,
  room: string,
  message: string,
  index: number,
): Promise<RoomDownload> => {
  const { url, name } = fields(await storage.call('download', { room, message, index }))
  if (!isStorageAddress(url, storage) || typeof name !== 'string') throw new Error('bad_answer')
  return { url, name }
}
