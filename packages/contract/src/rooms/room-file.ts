import { storableName } from '../common/safe-file-name'
import { isUuid } from '../common/uuid'

/** A file attached to a message of a room. */
export interface RoomFileEntry {
  name: string
  size: number
  type: string
  /** The file's path in the room's storage. */
  key: string
}

export const ROOM_FILE_MAX = 10
export const ROOM_FILE_BYTES = 100 * 1024 * 1024
const FILE_LIFETIME_MS = 30 * 24 * 60 * 60_000

const NAME_BYTES = 200
/** Control characters, half surrogate pairs, and marks that change the reading direction or break the line. */
const UNSEEN = /[\p{Cc}\p{Cs}\u061c\u200e\u200f\u2028-\u202e\u2066-\u2069]/gu

const codePoints = (text: string): number => [...text].length

/** Turns the name of a file from a room into one that is valid on every system. */
export const roomFileName = (raw: string): string => {
  const name = raw
    .replace(UNSEEN, '')
    .normalize('NFC')
    .replace(/[/\\:*?"<>|]/g, '_')
    .trim()
    .replace(/^\.+/, (periods) => '_'.repeat(periods.length))
    .replace(/[.\s]+$/, '')
  return storableName(name, NAME_BYTES)
}

/** Parses the files of a room message, with safe names. Null when anything in the list is invalid. */
export const parseRoomFiles = (value: unknown, roomId: string, messageId: string): RoomFileEntry[] | null => {
  if (!Array.isArray(value) || value.length < 1 || value.length > ROOM_FILE_MAX) return null
  if (!isUuid(roomId) || !isUuid(messageId)) return null
  const isValid = value.every((entry, index) => isEntry(entry, `rooms/${roomId}/${messageId}/${index}`))
  return isValid
    ? value.map(({ name, size, type, key }) => ({ name: roomFileName(name), size, type, key }))
    : null
}

const isEntry = (entry: unknown, expectedKey: string): boolean => {
  if (typeof entry !== 'object' || entry === null || Object.keys(entry).length !== 4) return false
  const { name, size, type, key } = entry as Record<string, unknown>
  return (
    isText(name, 255) &&
    !/[/\\\p{Cc}]/u.test(name) &&
    Number.isInteger(size) &&
    (size as number) >= 0 &&
    (size as number) <= ROOM_FILE_BYTES &&
    isText(type, 127) &&
    key === expectedKey
  )
}

const isText = (value: unknown, max: number): value is string =>
  typeof value === 'string' && value !== '' && codePoints(value) <= max

export const roomFileSize = (bytes: number): string => {
  if (bytes < 1000) return `${bytes} B`
  const units = ['KB', 'MB', 'GB']
  let value = bytes / 1000
  while (value >= 1000 && units.length > 1) {
    value /= 1000
    units.shift()
  }
  return `${value < 10 ? Math.round(value * 10) / 10 : Math.round(value)} ${units[0]}`
}

/** Whether the room has deleted the files of a message from that time. */
export const roomFilesExpired = (createdAt: string, now: number): boolean =>
  now >= Date.parse(createdAt) + FILE_LIFETIME_MS
