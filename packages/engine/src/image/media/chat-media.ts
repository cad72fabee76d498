// Reads pictures and clips on this PC for the chat. Only files that an answer of the conversation links to may be read,
// since a phone can ask, too.
import { constants } from 'node:fs'
import { type FileHandle, open } from 'node:fs/promises'
import path from 'node:path'
import {
  CHAT_MEDIA_MAX_BYTES,
  type MediaChunk,
  SNIFF_BYTES,
  typeOfBytes,
  withoutEscapes,
} from '@pelmoria/contract'
import { readPiece } from './read-piece'

const CHAT_MEDIA_COPY = {
  refused: '이 대화의 답에 적힌 이미지·동영상 파일만 보여 줄 수 있어요',
  missing: '파일을 찾지 못했어요 · 지워졌거나 옮겨졌을 수 있어요',
  tooBig: '파일이 너무 커서 대화에서 보여 줄 수 없어요',
} as const

const PATH_MAX = 4096

/** Whether a Markdown link or picture in the answer has exactly this path as its target. */
export const writtenAsTarget = (answer: string, target: string): boolean => {
  for (let at = answer.indexOf(target); at >= 0; at = answer.indexOf(target, at + 1)) {
    const before = answer.slice(Math.max(0, at - 3), at)
    const after = answer.charAt(at + target.length)
    if (before.endsWith('](') && after !== '' && ') \t'.includes(after)) return true
    if (before === '](<' && after === '>') return true
  }
  return false
}

const refuseUnless = (allowed: boolean): void => {
  if (!allowed) throw new Error(CHAT_MEDIA_COPY.refused)
}

/** A network path such as "\\server\share". Opening it would send the person's login to another computer. */
const isNetworkShare = (file: string): boolean => /^[\\/]{2}/.test(file)

/** Possible paths of the file. macOS stores Korean names decomposed (NFD), while answers compose them. */
const placesOf = (folder: string, target: string): Set<string> => {
  const plain = withoutEscapes(target)
  const inside = path.relative(folder, path.resolve(folder, plain))
  const names = [target, plain, inside.normalize('NFC'), inside.normalize('NFD')]
  return new Set(names.map((name) => path.resolve(folder, name)))
}

/** Opens the first path that exists, without blocking. Otherwise, opening a named pipe would wait for its other end. */
const openFirstExisting = async (places: Iterable<string>): Promise<FileHandle> => {
  for (const place of places) {
    const file = await open(place, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0)).catch(() => undefined)
    if (file) return file
  }
  throw new Error(CHAT_MEDIA_COPY.missing)
}

const mediaTypeOf = async (file: FileHandle): Promise<string | null> => {
  const { buffer, bytesRead } = await file.read(Buffer.alloc(SNIFF_BYTES), 0, SNIFF_BYTES, 0)
  return typeOfBytes(buffer.subarray(0, bytesRead))
}

/** Reads one chunk of a file that an answer in the chat links to. Every call repeats all checks. */
export const readChatMedia = async (
  folder: string,
  target: unknown,
  offset: number,
  answersContaining: (text: string) => readonly string[],
): Promise<MediaChunk> => {
  const written = typeof target === 'string' ? target : ''
  refuseUnless(written !== '' && written.length <= PATH_MAX && !/[\0\r\n]/.test(written))
  refuseUnless(answersContaining(written).some((answer) => writtenAsTarget(answer, written)))
  refuseUnless(Number.isSafeInteger(offset) && offset >= 0)
  const places = placesOf(folder, written)
  refuseUnless(![written, withoutEscapes(written), ...places].some(isNetworkShare))
  const file = await openFirstExisting(places)
  try {
    const status = await file.stat()
    refuseUnless(status.isFile())
    if (status.size > CHAT_MEDIA_MAX_BYTES) throw new Error(CHAT_MEDIA_COPY.tooBig)
    const mediaType = await mediaTypeOf(file)
    if (!mediaType || mediaType.startsWith('audio/')) throw new Error(CHAT_MEDIA_COPY.refused)
    return { ...(await readPiece(file, offset)), mediaType }
  } finally {
    await file.close()
  }
}
