// Lets the AI turn one sentence of the person into an automation.
import { type AutomationDraft, fields } from '@pelmoria/contract'
import { cut, jsonObjects } from '../../core'
import { cronFields, describeSchedule, parseCron } from '../cron'
import { afterText } from './automation-check'
import { type KnownEvents, PROMPT_MAX, TITLE_MAX } from './automation-store'
import { AUTOMATION_COPY, DRAFT_LINES } from './texts'

/**
 * In characters. The rest of a longer sentence is cut off without an error.
 */
const SENTENCE_MAX = 1000

/**
 * The `events` line and the list of ids appear only when an event is known, so the AI is not told
 * of `after` without an id to put there.
 */
export const draftPrompt = (sentence: string, events: KnownEvents, now: number): string =>
  [
    DRAFT_LINES.task,
    DRAFT_LINES.form,
    DRAFT_LINES.shape,
    ...(events.size > 0 ? [DRAFT_LINES.events] : []),
    ...[...events].map(([id, title]) => `  - "${id}": ${title}`),
    DRAFT_LINES.defaults,
    DRAFT_LINES.now(new Date(now)),
    DRAFT_LINES.dates,
    DRAFT_LINES.prompt,
    DRAFT_LINES.caution,
    '',
    '<문장>',
    cut(sentence, SENTENCE_MAX),
    '</문장>',
  ].join('\n')

const trimmed = (value: unknown) => (typeof value === 'string' ? value.trim() : '')

/**
 * Returns null for a value that cannot become an automation. A long title or prompt is cut, not
 * refused. A given `after` wins over a schedule, and an unknown one gives null even if the
 * schedule is valid, so a made-up event does not turn into a timed run.
 */
const asDraft = (value: unknown, events: KnownEvents): AutomationDraft | null => {
  const given = fields(value)
  const title = cut(trimmed(given.title), TITLE_MAX)
  const prompt = cut(trimmed(given.prompt), PROMPT_MAX)
  if (!title || !prompt) return null
  const after = trimmed(given.after)
  if (after) {
    return events.has(after)
      ? { title, schedule: '', scheduleText: afterText(after, events), prompt, after }
      : null
  }
  // Rejoining the fields turns '0  9 * * 1' into '0 9 * * 1'. `parseCron` serves only as the test
  // here: its null becomes the result.
  const schedule = cronFields(trimmed(given.schedule)).join(' ')
  return parseCron(schedule) && { title, schedule, scheduleText: describeSchedule(schedule), prompt }
}

/** Returns the last valid draft in the answer, since an AI may correct itself. */
export const parseDraft = (answer: string, events: KnownEvents): AutomationDraft => {
  const draft = jsonObjects(answer)
    .map((value) => asDraft(value, events))
    .findLast((one) => one !== null)
  if (!draft) throw new Error(AUTOMATION_COPY.notUnderstood)
  return draft
}
