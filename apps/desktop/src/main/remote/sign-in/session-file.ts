/*
 * Keeps the sign-in session in a file and builds it from the cloud's answers. Stored and received
 * data pass through the same check, `sessionOf`, so no caller gets a session without both tokens
 * and a user ID.
 */
import { rmSync } from 'node:fs'
import { fields, text } from '@pelmoria/contract'
import { readJson } from '@pelmoria/engine/basics'
import { writeSecretFile } from '@pelmoria/relay/basics'
import { AuthError } from './auth-error'

export interface StoredSession {
  accessToken: string
  refreshToken: string
  /** When the access token expires. */
  expiresAt: number
  userId: string
  email: string | null
}

const sessionOf = (value: unknown): StoredSession | null => {
  const { accessToken, refreshToken, expiresAt, userId, email } = fields(value)
  if (typeof accessToken !== 'string' || typeof refreshToken !== 'string' || typeof userId !== 'string')
    return null
  // A missing expiry becomes 0, a time long past.
  return {
    accessToken,
    refreshToken,
    expiresAt: typeof expiresAt === 'number' ? expiresAt : 0,
    userId,
    email: text(email) ?? null,
  }
}

export const readSession = (file: string): StoredSession | null => sessionOf(readJson(file))

/**
 * Null deletes the file; `force` accepts that there may be none.
 */
export const writeSession = (file: string, session: StoredSession | null): void =>
  session ? writeSecretFile(file, JSON.stringify(session)) : rmSync(file, { force: true })

/** Parses the session from the response to a code exchange or a refresh. */
export const toStored = (body: unknown): StoredSession => {
  const answer = fields(body)
  const { userId, email } = fields(answer.cloud)
  const session = sessionOf({ ...answer, userId, email })
  // Stricter than reading the file, where `sessionOf` lets a missing expiry through as 0.
  if (!session || typeof answer.expiresAt !== 'number') throw new AuthError('exchange_failed')
  return session
}
