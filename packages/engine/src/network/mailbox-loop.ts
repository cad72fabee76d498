import { fields, text } from '@pelmoria/contract'
import { bounded, type Clock, TimedOut } from '../core'
import { type DaemonInbox, readInbox } from './daemon-inbox'
import type { NetworkLink } from './network-link'

const WAIT_SECS = 25
export const RETRY_MS = 5000
/** How often a message that waits for its turn is looked at, to confirm it to the daemon. */
export const HELD_POLL_MS = 1000

/** A registered mailbox. Every wait throws once the loop is stopped. */
export interface OpenMailbox {
  address: string | null
  /** Waits a while for mail, which stays in the mailbox until it is confirmed. */
  inbox(): Promise<DaemonInbox>
  confirm(ids: string[]): Promise<unknown>
  setStatus(doing: string): Promise<unknown>
  pause(ms: number): Promise<void>
}

interface MailboxLoop {
  link: NetworkLink
  clock: Clock
  signal: AbortSignal
  /** What is registered. */
  session: {
    key: string
    agent: string
    cwd: string
    name?: string
    agent_session_id?: string
    hidden?: true
  }
  /** Runs after each registration. The loop ends when it returns. */
  serve(mailbox: OpenMailbox): Promise<void>
  /** Hears the first failure of a run and each change of it: a daemon may be off for days. */
  failed(error: string): void
}

/** Keeps a mailbox registered with the daemon, anew after every failure, until the signal fires. */
export const runMailbox = async ({
  link,
  clock,
  signal,
  session,
  serve,
  failed,
}: MailboxLoop): Promise<void> => {
  const { key } = session
  let lastFailure: string | undefined
  const call = async (op: string, params: object) => {
    const result = await link.timedCall(op, params, signal)
    signal.throwIfAborted()
    return result
  }
  const pause = (ms: number) =>
    bounded(new Promise<void>(() => {}), { ms, signal, clock }).catch((end) => {
      if (!(end instanceof TimedOut)) throw end
    })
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
      if (!signal.aborted && String(error) !== lastFailure) failed(String(error))
      lastFailure = String(error)
    } finally {
      link.close()
    }
    await pause(RETRY_MS).catch(() => {}) // stopped, which ends the loop
  }
}
