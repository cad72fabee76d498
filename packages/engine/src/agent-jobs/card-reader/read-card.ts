/*
 * Has the Claude program read a photo of a business card and turns the reply into checked fields
 * and a language code. `readCardWithClaude` sends the image with a fixed prompt; when the run
 * ends, `answerOf` sorts out failures and `parseCardAnswer` reads the text that remains.
 */
import { type CardImage, fields, text } from '@pelmoria/contract'
import { askOnce, type OneShotProgram } from '../../agents'
import { type CardAnswer, checkFields } from '../../business-cards'
import { firstJsonObject } from '../../core'
import { answerOf } from '../job-answer'
import { PROMPT_ONLY } from '../small-model'

const READ_TIMEOUT_MS = 90_000
/**
 * Accepts "ko" and "pt-BR" but not "korean", which is longer than three letters and has no hyphen.
 */
const LANGUAGE = /^[a-z]{2,3}(-[a-z]{2,4})?$/i

const CARD_READ_PROMPT = [
  'This is a photo of a business card. Read it and answer with exactly one JSON object and nothing else.',
  'Keys (all strings; use "" for anything not on the card; never guess):',
  "- name: the person's name",
  '- company, department, position',
  '- mobile: mobile phone number; tel: office phone; fax',
  '- email, homepage, address (the full address on one line)',
  '- language: the card\'s main language as an ISO 639-1 code ("ko", "en", "ja", ...)',
  "Write each value as printed on the card (keep the card's language and spelling). Do not add notes or any other key.",
].join('\n')

export interface CardRun {
  image: CardImage
  cwd: string
  accountDir: string
}

/** One turn without any tool, so that the words on a business card cannot make anything happen. */
export const readCardWithClaude = (
  { image, ...place }: CardRun,
  program: OneShotProgram,
): Promise<CardAnswer> =>
  askOnce<CardAnswer>(
    {
      ...place,
      prompt: CARD_READ_PROMPT,
      image,
      options: PROMPT_ONLY,
      decide: () => ({ behavior: 'deny', message: 'Reading a card cannot use tools' }),
      limitMs: READ_TIMEOUT_MS,
    },
    program,
    (end) => {
      // With `limited` cleared, `answerOf` cannot return 'rate_limit'. An end with text that has
      // not failed is parsed, and any other becomes an error made from its text or subtype.
      const answer = answerOf({ ...end, limited: null })
      return answer.ok ? parseCardAnswer(answer.text) : answer
    },
  )

export const parseCardAnswer = (answer: string): CardAnswer => {
  const json = firstJsonObject(answer)
  if (json === undefined) return { ok: false, error: 'no json' }
  const parsed = fields(JSON.parse(json))
  // Only the person writes the memo, so ignore one in the answer.
  const found = checkFields({ ...parsed, memo: '' }, undefined, true)
  // The memo is already blank here, so an answer with nothing but a memo and a language counts as
  // empty.
  if (!Object.values(found).some(Boolean)) return { ok: false, error: 'empty' }
  const language = text(parsed.language)?.trim() ?? ''
  // An unknown form of language gives null and keeps the fields. " KO " is trimmed above and
  // becomes "ko".
  return { ok: true, fields: found, language: LANGUAGE.test(language) ? language.toLowerCase() : null }
}
