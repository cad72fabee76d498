import { type FillField, wellFormed } from '@pelmoria/contract'

const CODE_KEEP_MS = 15 * 60_000

interface Filled {
  passwords: Set<string>
  codes: { code: string; until: number }[]
}

/** The value as it is, and encoded as in an address. */
const spellings = (value: string): string[] => {
  const encoded = encodeURIComponent(wellFormed(value))
  return [value, encoded, encoded.replaceAll('%20', '+'), String(new URLSearchParams({ v: value })).slice(2)]
}

/**
 * The passwords and one-time codes that the vault has filled into each conversation's browser. Passwords stay in memory
 * until the application ends, codes count for 15 minutes.
 */
export class FilledSecrets {
  private readonly conversations = new Map<string, Filled>()

  constructor(private readonly now: () => number = Date.now) {}

  add(sessionKey: string, field: FillField, value: string): void {
    const filled: Filled = this.conversations.get(sessionKey) ?? { passwords: new Set(), codes: [] }
    this.conversations.set(sessionKey, filled)
    if (field === 'password' && value) filled.passwords.add(value)
    if (field === 'totp' && /^\d{6,8}$/.test(value)) {
      filled.codes.push({ code: value, until: this.now() + CODE_KEEP_MS })
    }
  }

  /** Whether the vault has filled anything into the conversation's browser. */
  filledIn(sessionKey: string): boolean {
    return this.conversations.has(sessionKey)
  }

  filledByVault(sessionKey: string, password: string): boolean {
    return this.conversations.get(sessionKey)?.passwords.has(password) ?? false
  }

  holdsFilledSecret(sessionKey: string, text: string): boolean {
    const filled = this.conversations.get(sessionKey)
    if (!filled) return false
    filled.codes = filled.codes.filter(({ until }) => until > this.now())
    return (
      [...filled.passwords].flatMap(spellings).some((spelling) => text.includes(spelling)) ||
      filled.codes.some(({ code }) => new RegExp(`(?<!\\d)${code}(?!\\d)`).test(text))
    )
  }
}
