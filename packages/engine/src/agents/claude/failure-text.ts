import { companyTroubleIn, LINE_BLOCKED } from '../../core'
import { claudeTexts } from './texts'

/** The failures that anyone may meet, in the person's language; the program tells them in English. */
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
 * The service refused the request for another reason than a used-up allowance, of which the program tells without this
 * beginning: it is busy, a key may ask only so often in a minute, or the long context costs extra.
 */
export const isNoUsageLimit = (answer: string): boolean => answer.startsWith('API Error: ')

/** The program tells that it got a web page, or gives the title of one that refused, which no server of Claude writes. */
export const isBlocked = (answer: string): boolean =>
  /^API Error: (API returned .* HTML page|403 [^{]*[가-힣])/.test(answer)
