import { fields, loginOrigin, VAULT_TEXT_MAX } from '@pelmoria/contract'

const USERNAME_MAX = 256

export interface TypedLogin {
  origin: string
  username: string
  password: string
}

/** What the script in the page reports about a sign-in. */
interface CapturedLogin extends TypedLogin {
  /** "spa": the page signed in with a request of its own. "username": the first of two steps, without a password. */
  how: 'submit' | 'spa' | 'username'
}

const isText = (value: unknown, max: number): value is string =>
  typeof value === 'string' && value.length <= max && !value.includes('\0')

export const readCaptured = (report: unknown): CapturedLogin | null => {
  const { origin, how, username, password } = fields(report)
  if (how !== 'submit' && how !== 'spa' && how !== 'username') return null
  if (typeof origin !== 'string' || loginOrigin(origin) !== origin) return null
  if (!isText(username, USERNAME_MAX) || !isText(password, VAULT_TEXT_MAX)) return null
  return password || how === 'username' ? { origin, how, username: username.trim(), password } : null
}
