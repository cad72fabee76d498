/*
 * Holds one account's files in memory and answers the Drive v3 paths from them. For every request
 * the routes get a Drive from `driveOf`, then find files by the id in the path or by a query.
 * Lookups return the stored object itself, so the routes that trash a file or add a permission
 * change it in place.
 */
import { randomBytes } from 'node:crypto'
import type { Fields, Request, Routes } from '../cloud/http'
import { notFound, refuse } from './errors'
import { idAfter, uploadOf } from './requests'

interface NewFile {
  name: string
  mimeType: string
  /** For files in Google's own formats: the exported content. */
  data?: string | Buffer
  /** Reported instead of the length of `data`. */
  size?: number
  parents?: unknown
}

type DriveFile = NewFile & { id: string; data: Buffer; at: number; trashed: boolean; permissions: Fields[] }

/** One account's Drive. */
export class Drive {
  readonly files: DriveFile[] = []

  constructor(
    private readonly owner: string,
    private readonly now: () => number,
  ) {}

  /**
   * Text is stored as UTF-8 bytes. A given `size` stays on the file beside the data; without one,
   * `view` falls back to the byte length, so the content "é" is reported as "2".
   */
  addFile({ data = '', ...given }: NewFile): DriveFile {
    const id = randomBytes(12).toString('hex')
    const file = { ...given, id, data: Buffer.from(data), at: this.now(), trashed: false, permissions: [] }
    this.files.push(file)
    return file
  }

  /**
   * `notFound` throws, so callers get either a file or a 404 refusal. A trashed file is still
   * found by its id.
   */
  file = (id: string): DriveFile => this.files.find((file) => file.id === id) ?? notFound()

  /**
   * Must stay an arrow function, because the list route passes it to `map` without its object.
   */
  view = ({ id, name, mimeType, data, size = data.length, at }: DriveFile) => ({
    id,
    name,
    mimeType,
    ...(!mimeType.startsWith('application/vnd.google-apps.') && { size: String(size) }),
    modifiedTime: new Date(at).toISOString(),
    webViewLink: `https://drive.example.com/file/d/${id}/view`,
    owners: [{ emailAddress: this.owner }],
  })

  /** Newest first. Supports "contains" and "=" for `fullText`, `name` and `mimeType`; all terms must match. */
  search(query: string): DriveFile[] {
    // Each match is one condition; other text in the query adds none here. The pattern accepts
    // escaped characters, so an escaped quote does not end the value.
    const terms = [...query.matchAll(/(fullText|name|mimeType)\s*(contains|=)\s*'((?:[^'\\]|\\.)*)'/g)]
    const matches = (file: DriveFile, [, field, operator, quoted = '']: string[]) => {
      const value = quoted.replace(/\\(.)/g, '$1')
      // `fullText` covers the name and the content decoded as UTF-8. The comparison is
      // case-sensitive.
      const text =
        field === 'fullText' ? `${file.name} ${file.data}` : field === 'name' ? file.name : file.mimeType
      return operator === '=' ? text === value : text.includes(value)
    }
    // The filters create a new array, so `reverse` leaves the stored order alone. The order is
    // that of adding; `at` is not compared.
    return this.files
      .filter((file) => !(file.trashed && query.includes('trashed = false')))
      .filter((file) => terms.every((term) => matches(file, term)))
      .reverse()
  }
}

export const driveRoutes = (driveOf: (request: Request) => Drive): Routes => {
  // Takes the segment right after "files", so it also works for paths that go on with "/export" or
  // "/permissions".
  const fileOf = (request: Request) => driveOf(request).file(idAfter(request, 'files'))
  return {
    'GET /drive/v3/files': (request) => {
      const drive = driveOf(request)
      const query = request.query.get('q') ?? ''
      if (query.includes('fullText') && request.query.has('orderBy')) {
        refuse(
          403,
          'Sorting is not supported for queries with fullText terms. Results are always in descending relevance order.',
        )
      }
      // The search returns the newest first, so the cut at `pageSize` drops the oldest matches.
      return {
        files: drive
          .search(query)
          .slice(0, Number(request.query.get('pageSize') ?? 100))
          .map(drive.view),
      }
    },
    'GET /drive/v3/files/*': (request, response) =>
      request.query.get('alt') === 'media'
        ? void response.end(fileOf(request).data)
        : driveOf(request).view(fileOf(request)),
    'GET /drive/v3/files/*/export': (request, response) => void response.end(fileOf(request).data),
    'PATCH /drive/v3/files/*': (request) =>
      driveOf(request).view(Object.assign(fileOf(request), { trashed: request.body.trashed === true })),
    'POST /drive/v3/files/*/permissions': (request) => ({
      id: String(fileOf(request).permissions.push(request.body)),
    }),
    'POST /upload/drive/v3/files': (request) => {
      const drive = driveOf(request)
      const { resource, media } = uploadOf(request)
      // The type comes from the media part's own Content-Type header, not from the JSON resource.
      const { mimeType, data } = media
      return drive.view(
        drive.addFile({ name: String(resource.name), parents: resource.parents, mimeType, data }),
      )
    },
  }
}
