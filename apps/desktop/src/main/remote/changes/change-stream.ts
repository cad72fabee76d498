import { setTimeout as delay } from 'node:timers/promises'
import { fields, parseJson } from '@pelmoria/contract'
import { bearer, discard, type Fetch, UPDATE_REQUIRED } from '../cloud/http'
import { sseEvents } from './sse-events'

const MIN_DELAY_MS = 1000
const MAX_DELAY_MS = 60_000
const IDLE_MS = 60_000
const FIRST_WINDOW_MS = 5000
const MIN_WINDOW_MS = 500

/** A row of table `t` changed. */
export interface Change {
  t: string
  op: string
  room_id: string | null
}

type EndReason = 'signed_out' | 'update_required'

export interface ChangeStreamOptions {
  url: string
  token(): Promise<string | null>
  /** Returns a new access token after a 401. */
  refresh(): Promise<string | null>
  signedIn(): boolean
  /** Changes may have been missed, so everything must be loaded again. */
  onResync(): void
  onChange(change: Change): void
  /** The stream has ended and will not reconnect. Not called after `stop`. */
  onEnd(reason: EndReason): void
  onUpdateRequired?(): void
  fetch?: Fetch
  random?(): number
  sleep?(ms: number, signal: AbortSignal): Promise<void>
  idleMs?: number
}

const readChange = (data: string): Change | undefined => {
  const { t, op, room_id } = fields(parseJson(data))
  if (typeof t !== 'string' || typeof op !== 'string') return undefined
  return { t, op, room_id: typeof room_id === 'string' ? room_id : null }
}

const pause = (ms: number, signal: AbortSignal) =>
  delay(ms, undefined, { signal, ref: false }).catch(() => {}) // `stop` was called

/** Keeps a connection to the cloud's change stream open, and reconnects until it is stopped or ends for good. */
export const openChangeStream = (options: ChangeStreamOptions): { stop(): void } => {
  const { url, fetch: send = fetch, random = Math.random, sleep = pause, idleMs = IDLE_MS } = options
  const stopping = new AbortController()
  let connection: AbortController | undefined
  let failures = 0
  /**
   * After a live stream has closed, the reconnect is delayed by a random part of this time, so that not all PCs return
   * at once.
   */
  let reconnectWindowMs = FIRST_WINDOW_MS

  const connect = async (signal: AbortSignal): Promise<Response | EndReason | 'failed'> => {
    const get = async (readToken: () => Promise<string | null>) => {
      const token = await readToken().catch(() => null)
      if (!token) return undefined
      const headers = { ...bearer(token), accept: 'text/event-stream', 'cache-control': 'no-store' }
      const response = await send(url, { headers, signal })
      if (response.status !== 200) discard(response)
      return response
    }
    let response = await get(options.token)
    if (response?.status === 401) response = await get(options.refresh)
    if (!response || response.status === 401) return options.signedIn() ? 'failed' : 'signed_out'
    if (response.status === UPDATE_REQUIRED) return 'update_required'
    return response.status === 200 ? response : 'failed'
  }

  /** Runs one connection. "closed" means that a live stream has ended without an error. */
  const attempt = async (): Promise<EndReason | 'failed' | 'closed'> => {
    const own = new AbortController()
    connection = own
    const idleTimer = setTimeout(() => own.abort(), idleMs).unref()
    let live = false
    try {
      const response = await connect(own.signal)
      if (typeof response === 'string') return response
      if (!response.body) return 'failed'
      for await (const item of sseEvents(response.body, () => idleTimer.refresh(), own.signal)) {
        if (own.signal.aborted) break
        if ('retry' in item) {
          reconnectWindowMs = Math.min(Math.max(item.retry, MIN_WINDOW_MS), MAX_DELAY_MS)
          continue
        }
        if (item.event === 'ready') {
          live = true
          failures = 0
        }
        if (item.event === 'ready' || item.event === 'resync') options.onResync()
        const change = item.event === 'change' && readChange(item.data)
        if (change) options.onChange(change)
      }
      return live && !own.signal.aborted ? 'closed' : 'failed'
    } catch {
      return 'failed' // the caller reconnects
    } finally {
      clearTimeout(idleTimer)
    }
  }

  const nextBackOffMs = () =>
    (Math.min(MIN_DELAY_MS * 2 ** Math.min(failures++, 16), MAX_DELAY_MS) * (1 + random())) / 2

  const run = async () => {
    while (!stopping.signal.aborted) {
      const outcome = await attempt()
      if (stopping.signal.aborted) return
      if (outcome === 'update_required') options.onUpdateRequired?.()
      if (outcome === 'update_required' || outcome === 'signed_out') return options.onEnd(outcome)
      await sleep(outcome === 'closed' ? random() * reconnectWindowMs : nextBackOffMs(), stopping.signal)
    }
  }
  void run()

  return {
    stop() {
      stopping.abort()
      connection?.abort()
    },
  }
}
