import { ROOM_FILE_MAX, roomFileName } from './room-file'

/** The text of the message with which a PC posts the files that an AI answer created. */
const ROOM_AI_FILES_BODY = 'AI가 만든 파일'
const ROOM_AI_FILES_CHANGED = '승인 뒤 바뀌어 올리지 않았어요: '
const NOTE_SEP = ', '

/** File types that an AI answer may attach in a room. */
export const ROOM_AI_FILE_EXTS: readonly string[] = [
  ...['.pdf', '.pptx', '.ppt', '.docx', '.doc', '.hwp', '.hwpx', '.xlsx', '.xls', '.csv', '.tsv', '.txt'],
  ...['.md', '.rtf', '.odt', '.odp', '.ods', '.png', '.jpg', '.jpeg', '.gif', '.webp', '.mp4', '.mov'],
  ...['.m4a', '.mp3', '.wav'],
]

export const roomAiFileOk = (name: string): boolean => {
  const period = name.lastIndexOf('.')
  return period > 0 && ROOM_AI_FILE_EXTS.includes(name.slice(period).toLowerCase())
}

/** Removes commas, which separate the names in the message, and invisible characters. */
const roomAiNoteName = (name: string): string => roomFileName(name).replace(/[,\p{Cf}]/gu, '_')

/**
 * The text of the message that posts an answer's files. It names those that were left out because they changed after the
 * approval.
 */
export const roomAiFilesBody = (changed: readonly string[]): string =>
  changed.length === 0
    ? ROOM_AI_FILES_BODY
    : `${ROOM_AI_FILES_BODY}\n${ROOM_AI_FILES_CHANGED}${changed.map(roomAiNoteName).join(NOTE_SEP)}`

/** Parses a text of `roomAiFilesBody`: its line about left-out files, if it has one. Null for any other message. */
export const roomAiFilesNote = (body: string): { note: string | null } | null => {
  const [head, note, ...more] = body.split('\n')
  if (head !== ROOM_AI_FILES_BODY || more.length > 0) return null
  if (note === undefined) return { note: null }
  if (!note.startsWith(ROOM_AI_FILES_CHANGED)) return null
  const names = note.slice(ROOM_AI_FILES_CHANGED.length).split(NOTE_SEP)
  return names.length <= ROOM_FILE_MAX && names.every(isNoteName) ? { note } : null
}

/** Whether `roomAiFilesBody` can have written this file name. */
const isNoteName = (name: string): boolean =>
  [...name].length <= 255 && name === name.trim() && name === roomAiNoteName(name) && roomAiFileOk(name)
