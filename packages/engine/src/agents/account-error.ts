import type { AgentError } from './agent'

const ACCOUNT_ERRORS: readonly string[] = ['rate_limit', 'authentication_failed', 'oauth_org_not_allowed']
const LIMIT_NOTICE = /^You've hit your (session|weekly|usage|5-hour) limit\b/i
/** The maximum length of a limit notice. A longer text is an agent's answer that quotes one. */
const LONGEST_NOTICE = 300

/**
 * The login error in a turn's error code and final text, or null. "other" is an error that does not concern the login.
 */
export const accountError = (code: string | undefined, text: string): AgentError | null => {
  if (code && ACCOUNT_ERRORS.includes(code)) return code as AgentError
  if (text.length < LONGEST_NOTICE && LIMIT_NOTICE.test(text.trim())) return 'rate_limit'
  return code ? 'other' : null
}
