import { randomBytes, timingSafeEqual } from 'node:crypto'
import { type Fields, text } from '@pelmoria/contract'
import type { DaemonLink } from '../agents'
import { DaemonConnection } from './daemon-connection'
import { daemonProof, readDaemonKey } from './daemon-key'
import { trustedConnect } from './daemon-socket'

const NOT_AUTHENTICATED = 'pelmoria-network daemon not authenticated'

interface Session {
  connection: DaemonConnection
  /** Fails when the daemon cannot prove that it is the person's own. */
  proved: Promise<void>
}

/**
 * A link to the team network's daemon on this PC. It connects with the first call, and anew when the daemon has gone
 * meanwhile. It waits as long as it takes: callers bound their own waits.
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

  close(): void {
    const { session } = this
    this.session = undefined
    session?.connection.end()
  }

  private open(): Session {
    const key = this.key()
    const connection = new DaemonConnection(trustedConnect(this.socket), () => this.forget(connection))
    const proved = this.prove(connection, key)
    proved.catch(() => {
      this.forget(connection)
      connection.end()
    })
    return { connection, proved }
  }

  private key(): Buffer {
    try {
      return readDaemonKey(this.home)
    } catch (error) {
      throw new Error(`${NOT_AUTHENTICATED}: no key (${(error as Error).message})`, { cause: error })
    }
  }

  /** The next call begins again. */
  private forget(connection: DaemonConnection): void {
    if (this.session?.connection === connection) this.session = undefined
  }

  private async prove(connection: DaemonConnection, key: Buffer): Promise<void> {
    const nonce = randomBytes(32).toString('hex')
    const answer = await connection.ask(++this.lastId, 'hello', { nonce })
    const why = notProved(answer, Buffer.from(daemonProof(key, nonce)))
    if (why !== null) throw new Error(`${NOT_AUTHENTICATED}: ${why}`)
  }
}

const notProved = ({ ok, result, error }: Fields, expected: Buffer): string | null => {
  if (ok !== true) return `no proof (${text(error) ?? 'refused'}) — an older daemon?`
  const proof = Buffer.from(text((result as Fields | undefined)?.proof) ?? '')
  return proof.length === expected.length && timingSafeEqual(proof, expected) ? null : 'wrong proof'
}
