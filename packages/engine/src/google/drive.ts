/*
 * Searches, reads, uploads, shares and trashes files through version 3 of the Drive API. The
 * functions keep no state between calls and take the API handle from the caller. A search first
 * turns its input into a Drive query. A read fetches the metadata first, and the type and size
 * found there decide between a note, an export and a download. A file that cannot be read comes
 * back with a text that says so, while a refused upload throws.
 */
import { readFile as readBytes, stat } from 'node:fs/promises'
import path from 'node:path'
import { typeOfName } from '@pelmoria/contract'
import { decodeText, isBlockPage, LINE_BLOCKED } from '../core'
import { DOWNLOAD_MAX, safeName, saveDownload } from './downloads'
import { attachPath } from './gmail/mail-files'
import {
  call,
  cut,
  GoogleApiError,
  type GoogleApiHandle,
  json,
  multipart,
  pageSize,
  post,
  queryOf,
  segment,
  TEXT_MAX,
} from './google-api'
import { isText } from './is-text'
import { DRIVE_COPY } from './texts'

const FILES = 'https://www.googleapis.com/drive/v3/files'
const UPLOAD = 'https://www.googleapis.com/upload/drive/v3/files'
const FIELDS = 'id,name,mimeType,size,modifiedTime,webViewLink,owners(emailAddress)'
/**
 * Sent with each request here, because Drive otherwise treats a file on a shared drive as not
 * found.
 */
const ALL_DRIVES = { supportsAllDrives: true }
const UPLOAD_MAX = 25 * 1024 * 1024

const GOOGLE_TYPE = 'application/vnd.google-apps.'
/**
 * Google's own formats have no bytes to download, so these are exported as text. The other types
 * with this prefix get a note instead.
 */
const EXPORT = new Map([
  [`${GOOGLE_TYPE}document`, 'text/plain'],
  [`${GOOGLE_TYPE}spreadsheet`, 'text/csv'],
  [`${GOOGLE_TYPE}presentation`, 'text/plain'],
])

export const DRIVE_ROLES = ['reader', 'commenter', 'writer'] as const

interface DriveFile {
  id: string
  name: string
  mimeType: string
  /** In bytes. Missing for files without a size, such as folders. */
  size?: string
  modifiedTime?: string
  webViewLink?: string
  owners?: { emailAddress: string }[]
}

/**
 * One match is enough: `name contains 'plan'` fits the first pattern, `name='plan'` the second and
 * `'abc' in parents` the third. Words such as "it's a plan" fit none. The patterns have no `g`
 * flag, so `test` keeps no position between calls.
 */
const QUERY_SIGNS = [/\bcontains\s*'/, /\w\s*(?:[!<>]?=|[<>])\s*'/, /'\s+in\s+parents/]

/**
 * The closing quote must follow directly. A time that ends in `Z` or `+09:00` therefore does not
 * match and stays as it is.
 */
const ZONELESS = /(Time\s*[!<>=]+\s*')(\d{4}-\d\d-\d\d)(T[\d:.]+)?(?=')/g

/** Drive reads a time without a zone as UTC, but the agent means one of this PC's clock. */
const withLocalTimes = (query: string): string =>
  query.replace(ZONELESS, (given, start: string, day: string, time = 'T00:00') => {
    // JavaScript reads a date alone as UTC but a date with a time as local, hence the default
    // `T00:00`. An impossible day such as 2026-13-01 stays as given, since `toISOString` would
    // throw on it.
    const moment = new Date(day + time)
    return Number.isNaN(moment.getTime()) ? given : start + moment.toISOString()
  })

/**
 * Passes a query in Drive's own syntax on, and searches any other text as words. Leaves out the trash in both cases.
 */
export const driveQuery = (query: string): string => {
  // The parentheses make the trash condition apply to the whole query, also to one with `or`.
  if (QUERY_SIGNS.some((sign) => sign.test(query))) return `(${withLocalTimes(query)}) and trashed = false`
  // An unescaped quote would end the string early: `it's` becomes `it\'s`. Backslashes are doubled
  // in the same pass, so the added ones are not escaped again.
  const words = query.trim().replace(/[\\']/g, '\\$&')
  return words ? `fullText contains '${words}' and trashed = false` : 'trashed = false'
}

export const searchFiles = async (api: GoogleApiHandle, query: string, max = 20): Promise<DriveFile[]> => {
  const q = driveQuery(query)
  const parameters = {
    q,
    pageSize: pageSize(max, 100),
    fields: `files(${FIELDS})`,
    // Drive cannot sort the results of a full-text search.
    orderBy: q.includes('fullText') ? undefined : 'modifiedTime desc',
    ...ALL_DRIVES,
    includeItemsFromAllDrives: true,
  }
  return (await json<{ files?: DriveFile[] }>(api, FILES + queryOf(parameters))).files ?? []
}

/**
 * Returns short text whole, without writing a file. Longer text comes back cut, with the path of
 * the full copy, and other content as a path alone.
 */
export const readFile = async (
  api: GoogleApiHandle,
  id: string,
  downloadDir: string,
): Promise<{ file: DriveFile; text?: string; path?: string }> => {
  const url = `${FILES}/${segment(id)}`
  const file = await json<DriveFile>(api, url + queryOf({ fields: FIELDS, ...ALL_DRIVES }))
  const { mimeType, webViewLink = '' } = file
  // Drive sends the size as a string of digits. A missing one counts as 0 and so passes the limit
  // below.
  const size = Number(file.size ?? 0)
  const exported = EXPORT.get(mimeType)
  if (!exported && mimeType.startsWith(GOOGLE_TYPE))
    return { file, text: DRIVE_COPY.notReadable(mimeType, webViewLink) }
  if (!exported && size > DOWNLOAD_MAX) return { file, text: DRIVE_COPY.tooBigToRead(size, webViewLink) }

  const content = exported
    ? `/export${queryOf({ mimeType: exported })}`
    : queryOf({ alt: 'media', ...ALL_DRIVES })
  const answer = await call(api, url + content)
  // This must come before the bytes are used, or the block page would be returned as the file's
  // content. A file that is HTML itself is exempt.
  if (isBlockPage(answer) && !mimeType.includes('html')) throw new GoogleApiError(LINE_BLOCKED)
  const bytes = Buffer.from(await answer.arrayBuffer())
  const text = exported || isText(mimeType) ? await decodeText(bytes) : undefined
  if (text !== undefined && text.length <= TEXT_MAX) return { file, text }
  const saved = await saveDownload(downloadDir, id, safeName(file.name), bytes)
  return { file, ...(text !== undefined && { text: cut(text) }), path: saved }
}

/**
 * Checks the kind and size before reading, because the whole file is then held in memory. A blank
 * `name` falls back to the file's own, and without `folderId` no parent is sent.
 */
export const uploadFile = async (
  api: GoogleApiHandle,
  given: string,
  { cwd, name, folderId }: { cwd: string; name?: string; folderId?: string },
): Promise<DriveFile> => {
  const file = attachPath(given, cwd)
  const found = await stat(file)
  if (!found.isFile()) throw new GoogleApiError(DRIVE_COPY.notFile(file))
  if (found.size > UPLOAD_MAX) throw new GoogleApiError(DRIVE_COPY.tooBigToUpload(found.size))
  const metadata = {
    name: (name?.trim() || path.basename(file)).normalize('NFC'),
    ...(folderId && { parents: [folderId] }),
  }
  const upload = multipart(
    `pelmoria${Date.now().toString(36)}`,
    metadata,
    typeOfName(file),
    await readBytes(file),
  )
  return json(api, UPLOAD + queryOf({ uploadType: 'multipart', ...ALL_DRIVES, fields: FIELDS }), upload)
}

export const shareFile = async (
  api: GoogleApiHandle,
  id: string,
  email: string,
  role: (typeof DRIVE_ROLES)[number],
): Promise<void> => {
  const permission = { type: 'user', role, emailAddress: email.trim() }
  await json(api, `${FILES}/${segment(id)}/permissions${queryOf(ALL_DRIVES)}`, post(permission))
}

export const trashFile = async (api: GoogleApiHandle, id: string): Promise<void> => {
  // `method` must come after the spread to replace the one that `post` may set. The file moves to
  // the trash and is not deleted for good.
  await json(api, `${FILES}/${segment(id)}${queryOf(ALL_DRIVES)}`, {
    ...post({ trashed: true }),
    method: 'PATCH',
  })
}
