import { companyTroubleIn, LINE_BLOCKED } from '../../core'
import { claudeTexts } from './texts'

/** The failures that anyone may meet, in the person's language; the program tells them in English. */
export const failureText = (code: string | undefined, answer: string): string => {
  if (code === 'billing_error') return claudeTexts.noCredit
  if (code === 'max_output_tokens') return claudeTexts.answerTooLong
  if (code === 'invalid_request' && /safeguards flagged/.test(answer)) return claudeTexts.refused
  if (code === 'invalid_request' && /^Prompt is too long/.test(answer)) return claudeTexts.tooLong
  if (isBlocked(answer)) return LINE_BLOCKED
  if (code !== 'server_error' && code !== 'overloaded') return answer
  if (/^API Error\D{0,3}5\d\d/.test(answer)) return claudeTexts.serverDown
  return companyTroubleIn(answer) ?? claudeTexts.noConnection
}

/** The program tells that it got a web page, or gives the title of one that refused, which no server of Claude writes. */
export const isBlocked = (answer: string): boolean =>
  /^API Error: (API returned .* HTML page|403 [^{]*[가-힣])/.test(answer)
