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

/** The access data of all agents that may use the gateway. */
export class GatewayAccess {
  private readonly accesses = new Map<string, Access>()

  /** Returns the conversation's access data. Creates them if there are none. */
  of(sessionKey: string): Access {
    const known = this.accesses.get(sessionKey)
    if (known) return known
    const token = randomBytes(32).toString('hex')
    const suffix = randomBytes(3).toString('hex')
    const access = { sessionKey, token, digest: digestOf(token), suffix }
    this.accesses.set(sessionKey, access)
    return access
  }

  /**
   * Finds the access for a token. Always compares all of them, so that the response time reveals nothing about a token.
   */
  find(token: string): Access | undefined {
    const digest = digestOf(token)
    return [...this.accesses.values()].filter((access) => timingSafeEqual(access.digest, digest))[0]
  }

  /** Whether the access is still valid. */
  isValid(access: Access): boolean {
    return this.accesses.get(access.sessionKey) === access
  }

  revoke(sessionKey: string): void {
    this.accesses.delete(sessionKey)
  }

  clear(): void {
    this.accesses.clear()
  }
}
