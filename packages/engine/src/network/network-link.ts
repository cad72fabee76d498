import { randomBytes, timingSafeEqual } from 'node:crypto'
import { type Fields, text } from '@pelmoria/contract'
import type { DaemonLink } from '../agents'
import { bounded, Stopped, TimedOut } from '../core'
import { DaemonConnection } from './daemon-connection'
import { daemonProof, readDaemonKey } from './daemon-key'
import { trustedConnect } from './daemon-socket'

const NOT_AUTHENTICATED = 'pelmoria-network daemon not authenticated'

/** The time limit for the daemon's answer. */
const limitMs = (op: string, { wait_secs = 0 }: { wait_secs?: number }): number => {
  if (op === 'who') return 3000
  return op === 'inbox' ? (wait_secs + 10) * 1000 : 30_000
}

interface Session {
  connection: DaemonConnection
  /** Resolves when the daemon has proved that it is the person's own, and rejects when it cannot. */
  proved: Promise<void>
}

/**
 * A connection to the team network's daemon on this PC. Connects at the first call, and again after the daemon has
 * ended. `call` has no time limit.
 */
export class NetworkLink implements DaemonLink {
  private lastId = 0
  private session: Session | undefined

  constructor(
    private readonly socket: string,
    private readonly home: string,
  ) {}

  async call(op: string, fields: object = {}): Promise<unknown> {
    this.session ??= this.open()
    const { connection, proved } = this.session
    await proved
    const { ok, result, error } = await connection.ask(++this.lastId, op, fields)
    if (ok !== true) throw new Error(text(error) ?? 'pelmoria-network error')
    return result
  }

  /** As `call`, but with a time limit, after which the connection is closed. */
  async timedCall(op: string, fields: object = {}, signal?: AbortSignal): Promise<unknown> {
    if (signal?.aborted) throw new Stopped() // Otherwise the call would connect again.
    try {
      return await bounded(this.call(op, fields), { signal, ms: limitMs(op, fields) })
    } catch (error) {
      if (!(error instanceof TimedOut)) throw error
      this.close()
      throw new Error(`pelmoria-network did not answer "${op}"`)
    }
  }

  close(): void {
    const { session } = this
    this.session = undefined
    session?.connection.end()
  }

  private open(): Session {
    const key = this.readKey()
    const connection = new DaemonConnection(trustedConnect(this.socket), () => this.forget(connection))
    const proved = this.verifyDaemon(connection, key)
    proved.catch(() => {
      this.forget(connection)
      connection.end()
    })
    return { connection, proved }
  }

  private readKey(): Buffer {
    try {
      return readDaemonKey(this.home)
    } catch (error) {
      throw new Error(`${NOT_AUTHENTICATED}: no key (${(error as Error).message})`, { cause: error })
    }
  }

  /** Drops the connection, so that the next call opens a new one. */
  private forget(connection: DaemonConnection): void {
    if (this.session?.connection === connection) this.session = undefined
  }

  private async verifyDaemon(connection: DaemonConnection, key: Buffer): Promise<void> {
    const nonce = randomBytes(32).toString('hex')
    const answer = await connection.ask(++this.lastId, 'hello', { nonce })
    const why = proofError(answer, Buffer.from(daemonProof(key, nonce)))
    if (why !== null) throw new Error(`${NOT_AUTHENTICATED}: ${why}`)
  }
}

const proofError = ({ ok, result, error }: Fields, expected: Buffer): string | null => {
  if (ok !== true) return `no proof (${text(error) ?? 'refused'}) — an older daemon?`
  const proof = Buffer.from(text((result as Fields | undefined)?.proof) ?? '')
  return proof.length === expected.length && timingSafeEqual(proof, expected) ? null : 'wrong proof'
}
