import { createHash, randomBytes, timingSafeEqual } from 'node:crypto'

/** What a conversation's agent needs to reach its tool servers. */
export interface Access {
  readonly sessionKey: string
  readonly token: string
  readonly digest: Buffer
  /** Makes the names of the servers for this one agent. */
  readonly suffix: string
}

const digestOf = (token: string): Buffer => createHash('sha256').update(token).digest()

/** Who may come in through the gateway. */
export class GatewayAccess {
  private readonly given = new Map<string, Access>()

  /** The conversation's access, made when it has none. */
  of(sessionKey: string): Access {
    const known = this.given.get(sessionKey)
    if (known) return known
    const token = randomBytes(32).toString('hex')
    const suffix = randomBytes(3).toString('hex')
    const access = { sessionKey, token, digest: digestOf(token), suffix }
    this.given.set(sessionKey, access)
    return access
  }

  /** Whose token it is. Goes through all of them, so that the time taken tells nothing about any. */
  find(token: string): Access | undefined {
    const digest = digestOf(token)
    return [...this.given.values()].filter((access) => timingSafeEqual(access.digest, digest))[0]
  }

  /** Whether it still opens the door. */
  holds(access: Access): boolean {
    return this.given.get(access.sessionKey) === access
  }

  forget(sessionKey: string): void {
    this.given.delete(sessionKey)
  }

  clear(): void {
    this.given.clear()
  }
}
