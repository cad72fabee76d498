import { ROOM_FILE_MAX, roomFileName } from './room-file'

/** The message with which a PC posts into a room what an AI answer made. */
const ROOM_AI_FILES_BODY = 'AI가 만든 파일'
const ROOM_AI_FILES_CHANGED = '승인 뒤 바뀌어 올리지 않았어요: '
const NOTE_SEP = ', '

/** Kinds of files that an AI answer may attach to a room. */
export const ROOM_AI_FILE_EXTS: readonly string[] = [
  ...['.pdf', '.pptx', '.ppt', '.docx', '.doc', '.hwp', '.hwpx', '.xlsx', '.xls', '.csv', '.tsv', '.txt'],
  ...['.md', '.rtf', '.odt', '.odp', '.ods', '.png', '.jpg', '.jpeg', '.gif', '.webp', '.mp4', '.mov'],
  ...['.m4a', '.mp3', '.wav'],
]

export const roomAiFileOk = (name: string): boolean => {
  const period = name.lastIndexOf('.')
  return period > 0 && ROOM_AI_FILE_EXTS.includes(name.slice(period).toLowerCase())
}

/** A file name that cannot be taken for two, nor hide a part of itself. */
const roomAiNoteName = (name: string): string => roomFileName(name).replace(/[,\p{Cf}]/gu, '_')

/** The body of such a message; files that changed after their approval are left out and named. */
export const roomAiFilesBody = (changed: readonly string[]): string =>
  changed.length === 0
    ? ROOM_AI_FILES_BODY
    : `${ROOM_AI_FILES_BODY}\n${ROOM_AI_FILES_CHANGED}${changed.map(roomAiNoteName).join(NOTE_SEP)}`

/** Null for any other message; else its line about files that were left out, if it has one. */
export const roomAiFilesNote = (body: string): { note: string | null } | null => {
  const [head, note, ...more] = body.split('\n')
  if (head !== ROOM_AI_FILES_BODY || more.length > 0) return null
  if (note === undefined) return { note: null }
  if (!note.startsWith(ROOM_AI_FILES_CHANGED)) return null
  const names = note.slice(ROOM_AI_FILES_CHANGED.length).split(NOTE_SEP)
  return names.length <= ROOM_FILE_MAX && names.every(isNoteName) ? { note } : null
}

const isNoteName = (name: string): boolean =>
  [...name].length <= 255 && name === name.trim() && name === roomAiNoteName(name) && roomAiFileOk(name)
