import { companyTroubleIn, LINE_BLOCKED } from '../../core'
import { claudeTexts } from './texts'

/** Translates common failures for the person; the program reports them in English. */
export const failureText = (code: string | undefined, answer: string): string => {
  if (code === 'billing_error' || /^API Error: 402\b/.test(answer)) return claudeTexts.noCredit
  const [, regained] = /specified API usage limits.* access on (\d{4}-\d\d-\d\d)/.exec(answer) ?? []
  if (regained) return claudeTexts.keyLimit(regained)
  if (code === 'rate_limit' && isNoUsageLimit(answer)) {
    return /\b1M context|long context/.test(answer) ? claudeTexts.longContext : claudeTexts.busy
  }
  if (code === 'max_output_tokens') return claudeTexts.answerTooLong
  if (code === 'invalid_request' && /safeguards flagged/.test(answer)) return claudeTexts.refused
  if (code === 'invalid_request' && /^(Prompt is too long|Request too large)/.test(answer))
    return claudeTexts.tooLong
  if (answer.startsWith("There's an issue with the selected model")) return claudeTexts.noModel
  if (answer.startsWith('Autocompact is thrashing')) return claudeTexts.readsTooMuch
  if (isBlocked(answer)) return LINE_BLOCKED
  if (code !== 'server_error' && code !== 'overloaded') return answer
  if (/^API Error\D{0,3}5\d\d/.test(answer)) return claudeTexts.serverDown
  return companyTroubleIn(answer) ?? claudeTexts.noConnection
}

/**
 * Whether a "rate_limit" error has another cause than a used-up allowance: the service is busy, the key allows only so
 * many requests a minute, or the long context costs extra. A used-up allowance is reported without "API Error: ".
 */
export const isNoUsageLimit = (answer: string): boolean => answer.startsWith('API Error: ')

/**
 * A proxy or firewall has answered with a web page instead of the service: the program says so, or quotes a Korean page
 * title.
 */
export const isBlocked = (answer: string): boolean =>
  /^API Error: (API returned .* HTML page|403 [^{]*[가-힣])/.test(answer)
