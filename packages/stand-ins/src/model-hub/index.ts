// The model hub: the listing of a revision, and its files with ranges. Large files come from behind a redirect.
import { createHash } from 'node:crypto'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { listen } from '../listen'

/** From this size on a file is a large one, whose SHA-256 the listing tells. */
const LARGE = 10_000

/** What goes wrong with one request for a file. */
export interface HubFault {
  status?: number
  /** The connection stands still after this many bytes of the answer, until `cut`. */
  stallAfter?: number
  ignoreRange?: boolean
  /** Sent in place of the file. */
  content?: Buffer
}

const digest = (algorithm: string, ...parts: (Buffer | string)[]): string =>
  parts.reduce((hash, part) => hash.update(part), createHash(algorithm)).digest('hex')

const blobId = (bytes: Buffer) => digest('sha1', `blob ${bytes.length}\0`, bytes)

const listed = (path: string, bytes: Buffer) => {
  const size = bytes.length
  if (size < LARGE) return { type: 'file', oid: blobId(bytes), size, path }
  const oid = digest('sha256', bytes)
  const pointer = Buffer.from(`version https://git-lfs.github.com/spec/v1\noid sha256:${oid}\nsize ${size}\n`)
  return { type: 'file', oid: blobId(pointer), size, lfs: { oid, size, pointerSize: pointer.length }, path }
}

/** Serves the files of each repository, by "owner/name" and path, at any revision. */
export const startModelHub = async (repos: Record<string, Record<string, Buffer>>) => {
  /** Each request for a file's bytes takes the first of these. */
  const faults: HubFault[] = []
  const requests: { file: string; range?: string }[] = []

  const send = (
    file: string,
    whole: Buffer,
    { headers: { range } }: IncomingMessage,
    response: ServerResponse,
  ) => {
    requests.push({ file, range })
    const { status, stallAfter, ignoreRange, content: bytes = whole } = faults.shift() ?? {}
    if (status) return response.writeHead(status).end()
    const from = ignoreRange ? 0 : Number(/^bytes=(\d+)-$/.exec(range ?? '')?.[1] ?? 0)
    const body = bytes.subarray(from)
    response.writeHead(from > 0 ? 206 : 200, {
      'content-length': body.length,
      ...(from > 0 && { 'content-range': `bytes ${from}-${bytes.length - 1}/${bytes.length}` }),
    })
    if (stallAfter) return response.write(body.subarray(0, stallAfter))
    return response.end(body)
  }

  const server = createServer((request, response) => {
    const address = decodeURIComponent(request.url?.split('?')[0] ?? '')
    const files = repos[/^\/api\/models\/(.+)\/tree\/\w+$/.exec(address)?.[1] ?? '']
    if (files) return response.end(JSON.stringify(Object.entries(files).map((file) => listed(...file))))

    const [, storage, repo = '', file = ''] =
      /^(\/storage)?\/([^/]+\/[^/]+)\/resolve\/\w+\/(.+)$/.exec(address) ?? []
    const bytes = repos[repo]?.[file]
    if (!bytes) return response.writeHead(404).end()
    if (bytes.length >= LARGE && !storage)
      return response.writeHead(302, { location: `/storage${request.url}` }).end()
    return send(file, bytes, request, response)
  })
  const url = await listen(server)

  return {
    url,
    faults,
    requests,
    cut: () => server.closeAllConnections(),
    /** For the engine's `modelFetch`: sends here what is addressed to the real hub. */
    fetch: ((address, init) => fetch(String(address).replace(/^https:\/\/[^/]+/, url), init)) as typeof fetch,
    close: () => new Promise((resolve) => server.close(resolve).closeAllConnections()),
  }
}
