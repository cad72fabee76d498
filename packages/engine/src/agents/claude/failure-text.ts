import { claudeTexts } from './texts'

/** The failures that anyone may meet, in the person's language; the program tells them in English. */
export const failureText = (code: string | undefined, answer: string): string => {
  if (code === 'billing_error') return claudeTexts.noCredit
  if (code === 'max_output_tokens') return claudeTexts.answerTooLong
  if (code === 'invalid_request' && /safeguards flagged/.test(answer)) return claudeTexts.refused
  if (code === 'invalid_request' && /^Prompt is too long/.test(answer)) return claudeTexts.tooLong
  if (code !== 'server_error' && code !== 'overloaded') return answer
  return /^API Error\D{0,3}5\d\d/.test(answer) ? claudeTexts.serverDown : claudeTexts.noConnection
}
