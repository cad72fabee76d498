import { createHash, randomBytes } from 'node:crypto'

/** 43 characters of base64url. */
export const newToken = (): string => randomBytes(32).toString('base64url')

export const hashOf = (text: string): string => createHash('sha256').update(text).digest('base64url')

/** Tokens that stand for a value until they run out. */
export class Tokens<Value> {
  private readonly entries = new Map<string, { value: Value; expiresAt: number }>()

  issue(value: Value, lifeMs = Infinity): { token: string; expiresAt: number } {
    const token = newToken()
    const expiresAt = Date.now() + lifeMs
    this.entries.set(token, { value, expiresAt })
    return { token, expiresAt }
  }

  get(token: unknown): Value | undefined {
    const entry = this.entries.get(String(token))
    return entry && entry.expiresAt > Date.now() ? entry.value : undefined
  }

  /** Like `get`, but the token is spent. */
  take(token: unknown): Value | undefined {
    const value = this.get(token)
    this.entries.delete(String(token))
    return value
  }

  /** Ends the tokens whose value matches; all of them without a test. */
  revoke(matches: (value: Value) => boolean = () => true): void {
    for (const [token, { value }] of this.entries) if (matches(value)) this.entries.delete(token)
  }
}
