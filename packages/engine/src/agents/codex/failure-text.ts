import { fields, parseJson, text } from '@pelmoria/contract'
import { LINE_BLOCKED } from '../../core'
import { CODEX_COPY } from './texts'

const BUSY: readonly unknown[] = ['serverOverloaded', 'internalServerError', 'rateLimitExceeded']
const CONNECTION = [
  'httpConnectionFailed',
  'responseStreamConnectionFailed',
  'responseStreamDisconnected',
  'responseTooManyFailedAttempts',
]

const connectionOf = (info: unknown): string | undefined => CONNECTION.find((name) => name in fields(info))

const statusOf = (info: unknown): unknown => fields(fields(info)[connectionOf(info) ?? '']).httpStatusCode

/** The login that Codex started with is not accepted. It keeps that one, also when the person signs in again. */
export const isSignedOut = (info: unknown): boolean => info === 'unauthorized' || statusOf(info) === 401

/** What the service says to a request that it refuses as it is. Codex hands it on, but for pictures that it cannot read. */
const refusal = (message: unknown): string | undefined => {
  const { error, detail } = fields(parseJson(text(message) ?? ''))
  return text(fields(error).message) ?? text(detail)
}

/** The message holds what the service cannot read; the ones before it went through. */
export const isRefused = (info: unknown, message: unknown): boolean =>
  info === 'badRequest' || (info === 'other' && refusal(message) !== undefined)

/** The failures that anyone may meet, in the person's language; Codex tells them in English. */
export const failureText = (info: unknown, message: string): string => {
  if (BUSY.includes(info)) return CODEX_COPY.serverDown
  if (info === 'contextWindowExceeded') return CODEX_COPY.tooLong
  if (info === 'usageLimitExceeded') return CODEX_COPY.limit(message)
  if (isSignedOut(info)) return CODEX_COPY.signedOut
  if (/^Invalid image in your last message/.test(message)) return CODEX_COPY.unreadable
  if (!connectionOf(info))
    return /^stream disconnected/.test(message) ? CODEX_COPY.noConnection : (refusal(message) ?? message)
  if (/^unexpected status 403.*<html/is.test(message)) return LINE_BLOCKED
  return typeof statusOf(info) === 'number' ? CODEX_COPY.serverDown : CODEX_COPY.noConnection
}
