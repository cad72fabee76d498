import { ROOM_FILE_MAX, roomFileSize } from '@pelmoria/contract'

/** A file that an agent wants to send to a room: its data, or why it may not be sent. */
export type CheckedFile<Why extends string> =
  | {
      ok: true
      /** The path in the call. */
      given: string
      /** The real path, from which the file is read. */
      real: string
      name: string
      size: number
      /** The path relative to the conversation's folder. */
      rel?: string
    }
  | { ok: false; given: string; why: Why }

export type SentFile = Extract<CheckedFile<string>, { ok: true }>

/** The paths in the list; null when it is not a valid list of files. */
export const fileList = (files: unknown): string[] | null =>
  Array.isArray(files) &&
  files.length > 0 &&
  files.length <= ROOM_FILE_MAX &&
  files.every((file) => typeof file === 'string')
    ? files
    : null

export const totalSize = (files: readonly CheckedFile<string>[]): string =>
  roomFileSize(files.reduce((sum, file) => sum + (file.ok ? file.size : 0), 0))

/** Shortens a card by whole lines if possible, and says how many are missing. */
export const fitCard = (summary: string, max = 300): string => {
  const length = (text: string) => [...text].length
  if (length(summary) <= max) return summary
  const lines = summary.split('\n')
  const missingLine = (n: number) => `\n… 외 ${n}줄 (PC 카드에 전체)`
  let shown = 1
  const upTo = (count: number) => lines.slice(0, count).join('\n')
  while (shown < lines.length && length(upTo(shown + 1) + missingLine(lines.length - shown - 1)) <= max)
    shown++
  const card = shown < lines.length ? upTo(shown) + missingLine(lines.length - shown) : upTo(shown)
  return length(card) <= max ? card : `${[...card].slice(0, max - 1).join('')}…`
}
