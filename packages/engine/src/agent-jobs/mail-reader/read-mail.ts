/*
 * Has Claude read one mail in a single turn and turns its answer into checked fields. The prompt
 * comes from mailPrompt, askOnce runs it, and a successful end goes through parseMailAnswer, while
 * a failed one is passed on as it is. The parser keeps known keys alone and repairs or rejects
 * their values.
 */
import { DRAFT_MAX, fields, type MailCategory, mailCategoryOf, text } from '@pelmoria/contract'
import { askOnce, type OneShotProgram } from '../../agents'
import { cut, firstJsonObject } from '../../core'
import { answerOf, type JobAnswer } from '../job-answer'
import { PROMPT_ONLY } from '../small-model'
import { type MailInput, mailPrompt } from './mail-prompt'

const READ_TIMEOUT_MS = 90_000
const SUMMARY_MAX = 500

export type MailAnswer = JobAnswer<{
  category: MailCategory
  summary: string
  needsReply: boolean
  draft: { body: string } | null
}>

export interface MailRun {
  input: MailInput
  cwd: string
  accountDir: string
}

/** One turn without any tool, so that a mail's words cannot make anything happen. */
export const readMailWithClaude = (
  { input, ...place }: MailRun,
  program: OneShotProgram,
): Promise<MailAnswer> =>
  askOnce<MailAnswer>(
    {
      ...place,
      prompt: mailPrompt(input),
      options: PROMPT_ONLY,
      decide: () => ({ behavior: 'deny', message: 'Reading a mail cannot use tools' }),
      limitMs: READ_TIMEOUT_MS,
    },
    program,
    (end) => {
      const answer = answerOf(end)
      return answer.ok ? parseMailAnswer(answer.text) : answer
    },
  )

export const parseMailAnswer = (answer: string): MailAnswer => {
  const json = firstJsonObject(answer)
  if (json === undefined) return { ok: false, error: 'no json' }
  const parsed = fields(JSON.parse(json))
  // Control characters become spaces here, so that words on two lines do not run together.
  const summary = shorten((text(parsed.summary) ?? '').replace(/[^ -~\x80-\uffff]/g, ' '), SUMMARY_MAX)
  if (!summary) return { ok: false, error: 'empty' }
  // The text "true" does not count, and without a needed reply the draft is dropped too.
  const needsReply = parsed.needsReply === true
  // Tabs and line breaks survive in a draft, but "\r\n" becomes "\n". If nothing is left, draft is
  // null while needsReply stays true.
  const body = shorten(
    (text(fields(parsed.draft).body) ?? '').replace(/[^\t\n -~\x80-\uffff]/g, ''),
    DRAFT_MAX,
  )
  return {
    ok: true,
    category: mailCategoryOf(parsed.category) ?? '기타',
    summary,
    needsReply,
    draft: needsReply && body ? { body } : null,
  }
}

/**
 * The second trim removes a blank that the cut may have left at the end.
 */
const shorten = (value: string, max: number): string => cut(value.trim(), max).trim()
