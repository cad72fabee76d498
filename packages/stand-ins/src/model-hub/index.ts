// A stand-in for the model hub. It lists a revision's files, and serves them with range requests. Large files are
// served after a redirect.
import { createHash } from 'node:crypto'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { closeServer, listen } from '../listen'

/** The current commit of every repository. */
export const HUB_COMMIT = '0123456789abcdef0123456789abcdef01234567'

/** Files of this size or more are "large": the listing includes their SHA-256. */
const LARGE = 10_000

/** A simulated failure of one file request. */
export interface HubFault {
  status?: number
  /** The reply stops after this many bytes. The connection stays open until `cut` closes it. */
  stallAfter?: number
  ignoreRange?: boolean
  /** Sent instead of the file. */
  content?: Buffer
  /** An HTML page that is sent instead of the file, as a company's proxy might do. */
  page?: string
}

const digest = (algorithm: string, ...parts: (Buffer | string)[]): string =>
  parts.reduce((hash, part) => hash.update(part), createHash(algorithm)).digest('hex')

const pathOf = ({ url }: IncomingMessage) => decodeURIComponent(url?.split('?')[0] ?? '')

const blobId = (bytes: Buffer) => digest('sha1', `blob ${bytes.length}\0`, bytes)

const hubEntry = (path: string, bytes: Buffer) => {
  const size = bytes.length
  if (size < LARGE) return { type: 'file', oid: blobId(bytes), size, path }
  const oid = digest('sha256', bytes)
  const pointer = Buffer.from(`version https://git-lfs.github.com/spec/v1\noid sha256:${oid}\nsize ${size}\n`)
  return { type: 'file', oid: blobId(pointer), size, lfs: { oid, size, pointerSize: pointer.length }, path }
}

/**
 * Serves the files of each repository, by "owner/name" and path, for any revision. A repository in `gated` requires its
 * token.
 */
export const startModelHub = async (
  repos: Record<string, Record<string, Buffer>>,
  gated: Record<string, string> = {},
) => {
  /** Each request for a file's content uses up the first entry. */
  const faults: HubFault[] = []
  const requests: { file: string; range?: string }[] = []

  const send = (
    file: string,
    whole: Buffer,
    { headers: { range } }: IncomingMessage,
    response: ServerResponse,
  ) => {
    requests.push({ file, range })
    const { status, stallAfter, ignoreRange, content: bytes = whole, page } = faults.shift() ?? {}
    if (page) return response.writeHead(200, { 'content-type': 'text/html' }).end(page)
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

  const fileAt = (address: string) => {
    const [, repo = '', file = ''] = /^\/([^/]+\/[^/]+)\/resolve\/\w+\/(.+)$/.exec(address) ?? []
    return { repo, file, bytes: repos[repo]?.[file] }
  }

  // A separate host with signed URLs. It refuses requests that also contain a token.
  const storage = createServer((request, response) => {
    const { file, bytes } = fileAt(pathOf(request))
    if (!bytes || request.headers.authorization) return response.writeHead(400).end()
    return send(file, bytes, request, response)
  })
  const storageUrl = await listen(storage)

  const hub = createServer((request, response) => {
    const address = pathOf(request)
    const [, asked = '', tree] = /^\/api\/models\/([^/]+\/[^/]+)(\/tree\/\w+)?$/.exec(address) ?? []
    const { repo, file, bytes } = fileAt(address)
    const token = gated[asked || repo]
    if (token && request.headers.authorization !== `Bearer ${token}`) return response.writeHead(401).end()
    const files = repos[asked]
    if (files) {
      const listing = Object.entries(files).map((file) => hubEntry(...file))
      return response.end(JSON.stringify(tree ? listing : { id: asked, sha: HUB_COMMIT }))
    }
    if (!bytes) return response.writeHead(404).end()
    if (bytes.length < LARGE) return send(file, bytes, request, response)
    return response.writeHead(302, { location: storageUrl + request.url }).end()
  })
  const url = await listen(hub)
  const servers = [hub, storage]

  return {
    url,
    faults,
    requests,
    cut() {
      for (const server of servers) server.closeAllConnections()
    },
    /** The value for the engine's `modelFetch`. It redirects requests for the real hub to this server. */
    fetch: ((address, init) => fetch(String(address).replace(/^https:\/\/[^/]+/, url), init)) as typeof fetch,
    close: () => Promise.all(servers.map(closeServer)),
  }
}
