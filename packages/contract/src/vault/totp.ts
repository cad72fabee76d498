import { parseUrl } from './login-origin'

const ALGORITHMS = ['SHA1', 'SHA256', 'SHA512'] as const
const URI_KEYS = ['secret', 'issuer', 'algorithm', 'digits', 'period', 'image']
const DIGITS = new Map<string, 6 | 8>([
  ['6', 6],
  ['8', 8],
])
const PERIOD = /^[1-9]\d{0,2}$/
/** The number of "=" signs that may follow a seed, by its length modulo 8. Other remainders are invalid in base32. */
const PAD: Record<number, number | undefined> = { 0: 0, 2: 6, 4: 4, 5: 3, 7: 1 }
const ALPHABET = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ234567'

export interface TotpSettings {
  algorithm: (typeof ALGORITHMS)[number]
  digits: 6 | 8
  /** Seconds. */
  period: number
}

export interface TotpSpec extends TotpSettings {
  /** Upper-case base32 without padding. */
  secret: string
}

const byteCount = (seed: string): number => Math.floor((seed.length * 5) / 8)

/** Normalises a seed as sites show it: any case, in groups, perhaps padded. Null when it is invalid. */
export const base32Seed = (text: string): string | null => {
  const [, seed, padding] = /^([A-Z2-7]+)(=*)$/.exec(text.replaceAll(' ', '').toUpperCase()) ?? []
  if (seed === undefined) return null
  const pad = PAD[seed.length % 8]
  if (pad === undefined || (padding && padding.length !== pad)) return null
  return byteCount(seed) >= 10 && byteCount(seed) <= 128 ? seed : null
}

export const base32Bytes = (seed: string): Uint8Array => {
  const bits = [...seed].map((letter) => ALPHABET.indexOf(letter).toString(2).padStart(5, '0')).join('')
  return Uint8Array.from({ length: byteCount(seed) }, (_, at) =>
    Number.parseInt(bits.slice(at * 8, at * 8 + 8), 2),
  )
}

/** Parses an authenticator key: plain base32, or an "otpauth:" address. */
export const parseTotp = (text: string): TotpSpec | null => {
  const key = text.trim()
  const query = /^otpauth:/i.test(key) ? otpauthQuery(key) : new Map([['secret', key]])
  if (!query) return null
  const secret = base32Seed(query.get('secret') ?? '')
  const algorithm = ALGORITHMS.find((name) => name === (query.get('algorithm') ?? 'SHA1').toUpperCase())
  const digits = DIGITS.get(query.get('digits') ?? '6')
  const periodText = query.get('period') ?? '30'
  const period = PERIOD.test(periodText) ? Number(periodText) : 0
  return secret && algorithm && digits && period >= 10 && period <= 300
    ? { secret, algorithm, digits, period }
    : null
}

const otpauthQuery = (address: string): Map<string, string> | null => {
  const url = /^[!-~]+$/.test(address) ? parseUrl(address) : null
  if (url?.host !== 'totp' || url.username || url.password || url.hash) return null
  const entries = [...url.searchParams]
  const query = new Map(entries)
  return query.size === entries.length && entries.every(([key]) => URI_KEYS.includes(key)) ? query : null
}
