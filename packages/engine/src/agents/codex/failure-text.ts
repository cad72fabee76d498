import { fields } from '@pelmoria/contract'
import { LINE_BLOCKED } from '../../core'
import { CODEX_COPY } from './texts'

const BUSY: readonly unknown[] = ['serverOverloaded', 'internalServerError', 'rateLimitExceeded']
const CONNECTION = [
  'httpConnectionFailed',
  'responseStreamConnectionFailed',
  'responseStreamDisconnected',
  'responseTooManyFailedAttempts',
]

/** The failures that anyone may meet, in the person's language; Codex tells them in English. */
export const failureText = (info: unknown, message: string): string => {
  if (BUSY.includes(info)) return CODEX_COPY.serverDown
  if (info === 'contextWindowExceeded') return CODEX_COPY.tooLong
  if (info === 'usageLimitExceeded') return CODEX_COPY.limit(message)
  if (info === 'unauthorized') return CODEX_COPY.signedOut
  const kind = CONNECTION.find((name) => name in fields(info))
  if (!kind) return /^stream disconnected/.test(message) ? CODEX_COPY.noConnection : message
  if (/^unexpected status 403.*<html/is.test(message)) return LINE_BLOCKED
  const status = fields(fields(info)[kind]).httpStatusCode
  if (status === 401) return CODEX_COPY.signedOut
  return typeof status === 'number' ? CODEX_COPY.serverDown : CODEX_COPY.noConnection
}
