import { fields, text } from '@pelmoria/contract'
import { type Clock, sleep } from '../core'
import { type DaemonInbox, readInbox } from './daemon-inbox'
import type { NetworkLink } from './network-link'

const WAIT_SECS = 25
export const RETRY_MS = 5000
/** How often to check whether a queued message has started its turn. Only then is it confirmed to the daemon. */
export const HELD_POLL_MS = 1000

/** A registered mailbox. All its calls reject once the loop is stopped. */
export interface OpenMailbox {
  address: string | null
  /** Waits some time for messages. They stay in the mailbox until they are confirmed. */
  inbox(): Promise<DaemonInbox>
  confirm(ids: string[]): Promise<unknown>
  setStatus(doing: string): Promise<unknown>
  pause(ms: number): Promise<void>
}

interface MailboxLoop {
  link: NetworkLink
  clock: Clock
  signal: AbortSignal
  /** The data with which the mailbox is registered. */
  session: {
    key: string
    agent: string
    cwd: string
    name?: string
    agent_session_id?: string
    hidden?: true
  }
  /**
   * Called after each registration. The loop ends when this resolves; when it rejects, the mailbox is registered again.
   */
  serve(mailbox: OpenMailbox): Promise<void>
  /** Called only once for an error that repeats, since the daemon may be off for days. */
  onFailure(error: string): void
}

/** Keeps a mailbox registered with the daemon until the signal aborts. Registers it again after every failure. */
export const runMailbox = async ({
  link,
  clock,
  signal,
  session,
  serve,
  onFailure,
}: MailboxLoop): Promise<void> => {
  const { key } = session
  let lastFailure: string | undefined
  const call = async (op: string, params: object) => {
    const result = await link.timedCall(op, params, signal)
    signal.throwIfAborted()
    return result
  }
  const pause = (ms: number) => sleep(ms, { signal, clock })
  const inbox = async () => {
    const answer = await call('inbox', { key, wait_secs: WAIT_SECS, peek: true })
    lastFailure = undefined
    return readInbox(answer)
  }

  while (!signal.aborted) {
    try {
      const { address } = fields(await call('register', { session: { ...session, tier: 'pull' } }))
      return await serve({
        address: text(address) ?? null,
        inbox,
        confirm: (ids) => call('delivered', { key, ids }),
        setStatus: (doing) => call('set_status', { key, doing }),
        pause,
      })
    } catch (error) {
      if (!signal.aborted && String(error) !== lastFailure) onFailure(String(error))
      lastFailure = String(error)
    } finally {
      link.close()
    }
    await pause(RETRY_MS).catch(() => {}) // Rejects when the loop is stopped.
  }
}
