import { createHash, randomBytes } from 'node:crypto'

/** A random token of 43 base64url characters. */
export const newToken = (): string => randomBytes(32).toString('base64url')

export const hashOf = (text: string): string => createHash('sha256').update(text).digest('base64url')

/** Tokens that each stand for a value until they expire. */
export class Tokens<Value> {
  private readonly entries = new Map<string, { value: Value; expiresAt: number }>()

  constructor(private readonly prefix = '') {}

  issue(value: Value, lifeMs = Infinity): { token: string; expiresAt: number } {
    const token = this.prefix + newToken()
    const expiresAt = Date.now() + lifeMs
    this.entries.set(token, { value, expiresAt })
    return { token, expiresAt }
  }

  get(token: unknown): Value | undefined {
    const entry = this.entries.get(String(token))
    return entry && entry.expiresAt > Date.now() ? entry.value : undefined
  }

  /** Like `get`, but the token can be used only once. */
  redeem(token: unknown): Value | undefined {
    const value = this.get(token)
    this.entries.delete(String(token))
    return value
  }

  /** Invalidates the tokens whose value matches; without `matches`, all of them. */
  revoke(matches: (value: Value) => boolean = () => true): void {
    for (const [token, { value }] of this.entries) if (matches(value)) this.entries.delete(token)
  }
}
