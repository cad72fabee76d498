import { createHash, randomBytes, timingSafeEqual } from 'node:crypto'

/** The token and the names with which a conversation's agent reaches its tool servers. */
export interface Access {
  readonly sessionKey: string
  readonly token: string
  readonly digest: Buffer
  /** Added to the names of the servers, so that they are unique for this agent. */
  readonly suffix: string
}

const digestOf = (token: string): Buffer => createHash('sha256').update(token).digest()

/** The agents that may use the gateway. */
export class GatewayAccess {
  private readonly given = new Map<string, Access>()

  /** The conversation's access. Creates one if there is none. */
  of(sessionKey: string): Access {
    const known = this.given.get(sessionKey)
    if (known) return known
    const token = randomBytes(32).toString('hex')
    const suffix = randomBytes(3).toString('hex')
    const access = { sessionKey, token, digest: digestOf(token), suffix }
    this.given.set(sessionKey, access)
    return access
  }

  /** Finds the access for a token. Compares all of them, so that the time taken does not reveal anything. */
  find(token: string): Access | undefined {
    const digest = digestOf(token)
    return [...this.given.values()].filter((access) => timingSafeEqual(access.digest, digest))[0]
  }

  /** Whether the access is still valid. */
  isValid(access: Access): boolean {
    return this.given.get(access.sessionKey) === access
  }

  forget(sessionKey: string): void {
    this.given.delete(sessionKey)
  }

  clear(): void {
    this.given.clear()
  }
}
