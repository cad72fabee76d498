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

const connectionErrorIn = (info: unknown): string | undefined =>
  CONNECTION.find((name) => name in fields(info))

const httpStatusOf = (info: unknown): unknown =>
  fields(fields(info)[connectionErrorIn(info) ?? '']).httpStatusCode

/** Whether the service rejects the login. Codex must then end: while it runs, it never uses a newer login. */
export const isSignedOut = (info: unknown): boolean => info === 'unauthorized' || httpStatusOf(info) === 401

const NO_COUNTRY = /^Country, region, or territory not supported/
const AGAINST_RULES = /flagged as potentially violating/
const NO_MODEL = /^The (?:model \S+ does not exist|\S+ model is not supported)/

/**
 * The service's reason for refusing a request. Undefined for other failures, and for unreadable pictures, for which
 * Codex gives no reason.
 */
const refusal = (message: string): string | undefined => {
  const { error, detail } = fields(parseJson(message))
  const [, withStatus] = /^unexpected status 4(?!08|29)\d\d [^:]*: (.*), url: \S+$/s.exec(message) ?? []
  return text(fields(error).message) ?? text(detail) ?? withStatus
}

/** Whether the service refuses the latest message itself, and not, for example, the country or the model. */
export const isRefused = (info: unknown, message: unknown): boolean => {
  if (info === 'badRequest') return true
  const why = refusal(text(message) ?? '')
  return info === 'other' && why !== undefined && !NO_COUNTRY.test(why) && !NO_MODEL.test(why)
}

/** Translates common failures for the person; Codex reports them in English. */
export const failureText = (info: unknown, message: string): string => {
  if (BUSY.includes(info)) return CODEX_COPY.serverDown
  if (info === 'contextWindowExceeded') return CODEX_COPY.tooLong
  if (info === 'usageLimitExceeded') return CODEX_COPY.limit(message)
  if (isSignedOut(info)) return CODEX_COPY.signedOut
  if (/^Invalid image in your last message/.test(message)) return CODEX_COPY.unreadable
  if (/^unexpected status 403.*<html/is.test(message)) return LINE_BLOCKED
  const why = refusal(message)
  if (why !== undefined) {
    if (NO_COUNTRY.test(why)) return CODEX_COPY.noCountry
    if (NO_MODEL.test(why)) return CODEX_COPY.noModel
    return AGAINST_RULES.test(why) ? CODEX_COPY.declined : CODEX_COPY.refused(why)
  }
  if (!connectionErrorIn(info))
    return /^stream disconnected/.test(message) ? CODEX_COPY.noConnection : message
  return typeof httpStatusOf(info) === 'number' ? CODEX_COPY.serverDown : CODEX_COPY.noConnection
}
