import { createServer, type IncomingHttpHeaders, type IncomingMessage, type ServerResponse } from 'node:http'
import { type Fields, fields, parseJson } from '@pelmoria/contract'
import type { CloudSettings } from './settings'

export type { Fields }

export interface Request {
  method: string
  path: string
  query: URLSearchParams
  headers: IncomingHttpHeaders
  /** The parsed JSON or form body; empty without one. */
  body: Fields
  bytes: Buffer
}

/** Returns the JSON reply, or undefined for status 204. A route may also write to `response` itself. */
type Route = (request: Request, response: ServerResponse) => unknown

/** Routes by "METHOD /path". A "*" matches any single path segment. */
export type Routes = Record<string, Route>

/** Thrown by a route to reply with this status and JSON body. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    readonly body: Fields = {},
  ) {
    super(`refused with ${status}`)
  }
}

/** A simulated failure of the next request for a path. */
interface Fault {
  /** Affects only requests with this method. */
  method?: string
  /** Replies with this status without running the route. */
  status?: number
  /** Strings are sent unchanged, anything else as JSON. */
  body?: Fields | string
  /** Delays the reply by this many milliseconds, or until the promise resolves. The route runs before that. */
  delay?: number | Promise<unknown>
  /** Closes the connection without a reply, before or after the route has run. */
  cut?: 'before' | 'after'
}

export const bearerOf = ({ headers }: Pick<Request, 'headers'>): string =>
  headers.authorization?.replace(/^Bearer /, '') ?? ''

export const redirect = (response: ServerResponse, location: string | URL): void =>
  void response.writeHead(302, { location: String(location) }).end()

/** Parses a JSON object; returns an empty one for any other text. */
export const fieldsOf = (text: string): Fields => fields(parseJson(text))

const parseRequest = async (incoming: IncomingMessage): Promise<Request> => {
  const bytes = Buffer.concat(await incoming.toArray())
  const text = bytes.toString()
  const { pathname, searchParams } = new URL(incoming.url ?? '/', 'http://127.0.0.1')
  const isForm = incoming.headers['content-type']?.includes('x-www-form-urlencoded')
  return {
    method: incoming.method ?? 'GET',
    path: pathname,
    query: searchParams,
    headers: incoming.headers,
    body: isForm ? Object.fromEntries(new URLSearchParams(text)) : fieldsOf(text),
    bytes,
  }
}

/** Settings shared by all HTTP servers of one cloud, and the log of their requests. */
export class Traffic {
  readonly requests: Request[] = []
  /** While true, HTTP requests are dropped without a reply, and new WebSockets are refused. */
  offline = false
  /** Delays every reply by this many milliseconds. */
  latency?: number
  private readonly faults: { pathEnd: string; fault: Fault }[] = []

  constructor(private readonly settings: Partial<CloudSettings> = {}) {}

  /** Applies `fault` to the next request whose path ends with `pathEnd`. Several calls affect several requests. */
  next = (pathEnd: string, fault: Fault): void => void this.faults.push({ pathEnd, fault })

  /** The received requests whose path ends with `pathEnd`. */
  received = (pathEnd: string): Request[] => this.requests.filter(({ path }) => path.endsWith(pathEnd))

  /** Creates a server for these routes. It does not listen yet. */
  serve(routes: Routes) {
    return createServer((incoming, response) => {
      this.answer(routes, incoming, response).catch(() => response.destroy()) // the client has disconnected
    })
  }

  private takeFault({ method, path }: Request): Fault {
    const index = this.faults.findIndex(
      ({ pathEnd, fault }) => path.endsWith(pathEnd) && (fault.method ?? method) === method,
    )
    const [taken] = index < 0 ? [] : this.faults.splice(index, 1)
    return taken?.fault ?? {}
  }

  private async answer(routes: Routes, incoming: IncomingMessage, response: ServerResponse) {
    const request = await parseRequest(incoming)
    if (this.offline) return void response.destroy()
    this.requests.push(request)
    const fault = this.takeFault(request)
    if (fault.cut === 'before') return void response.destroy()

    const { status, body } = fault.status
      ? { status: fault.status, body: fault.body ?? {} }
      : await runRoute(routes, request, response)
    const { delay = this.latency } = fault
    await (typeof delay === 'number' ? new Promise((resolve) => setTimeout(resolve, delay)) : delay)
    if (fault.cut) return void response.destroy()
    if (response.headersSent) return
    response
      .writeHead(status, {
        'content-type': 'application/json',
        date: new Date(Date.now() + (this.settings.clockShiftMs ?? 0)).toUTCString(),
      })
      .end(typeof body === 'string' ? body : JSON.stringify(body))
  }
}

const matchesRoute = (pattern: string, key: string): boolean => {
  const [wanted, given] = [pattern.split('/'), key.split('/')]
  return wanted.length === given.length && wanted.every((segment, at) => ['*', given[at]].includes(segment))
}

const runRoute = async (routes: Routes, request: Request, response: ServerResponse) => {
  const key = `${request.method} ${request.path}`
  const route = routes[key] ?? Object.entries(routes).find(([pattern]) => matchesRoute(pattern, key))?.[1]
  try {
    if (!route) throw new Refusal(404, { message: `no route for ${key}` })
    const body = await route(request, response)
    return { status: body === undefined ? 204 : 200, body }
  } catch (error) {
    return error instanceof Refusal ? error : { status: 500, body: { message: String(error) } }
  }
}
