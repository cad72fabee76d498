/*
 * Puts questions about a meeting to the copilot and keeps them with their answers in the meeting's
 * folder. A question is stored as 'answering' and announced at once; its answer or failure later
 * replaces the entry and goes out as a second event. Which meetings await an answer is known only
 * in memory, and that tells an open question from one left over by a restart.
 */
import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import { type LiveLine, MAX_QUESTION_CHARS, type MeetingAsk } from '@pelmoria/contract'
import { cut, type Emit, errorText } from '../../core'
import { readAsks, readLines, writeAsks } from './live-files'
import { LIVE_COPY } from './texts'

const MAX_ASKS = 100
const FAILURES = new Map([
  ['timeout', LIVE_COPY.timeout],
  ['rate_limit', LIVE_COPY.limit],
])

export type CopilotAnswer = { ok: true; text: string } | { ok: false; error: string }

export interface QuestionDeps {
  dirOf(id: string): string
  titleOf(id: string): string
  ask(asked: {
    meetingId: string
    prompt: {
      title: string
      lines: LiveLine[]
      earlier: MeetingAsk[]
      question: string
    }
  }): Promise<CopilotAnswer>
  emit: Emit
  now(): number
  log(kind: string, detail: object): void
}

/** Questions to the copilot about what was said, one per meeting at a time. */
export const createQuestions = (deps: QuestionDeps) => {
  const { dirOf, emit, log } = deps
  const answering = new Set<string>()

  const storeAnswer = (id: string, asked: MeetingAsk, answer: CopilotAnswer): void => {
    // Comes first, so that the meeting can take a new question whatever happens below.
    answering.delete(id)
    // Errors without a text of their own get the general one; the error itself goes only to the
    // log.
    const ask: MeetingAsk = answer.ok
      ? { ...asked, status: 'done', answer: answer.text }
      : { ...asked, status: 'failed', answer: FAILURES.get(answer.error) ?? LIVE_COPY.failed }
    const outcome = answer.ok ? { chars: answer.text.length } : { error: answer.error }
    log('meeting.answer', { id, ask: ask.id, ok: answer.ok, ...outcome })
    const dir = dirOf(id)
    // A missing folder means that the meeting was deleted, and writing must not bring it back.
    if (!existsSync(dir)) return
    try {
      // Read afresh, and only the entry with this id is exchanged, so the other entries stay as
      // they are on disk.
      const asks = readAsks(dir).map((one) => (one.id === ask.id ? ask : one))
      writeAsks(dir, asks)
    } catch (error) {
      // Only the storing failed. The person still gets the answer.
      log('meeting.live.error', { id, error: errorText(error) })
    }
    emit({ type: 'meeting.ask', meetingId: id, ask })
  }

  return {
    /** A question that was being answered during a restart shows as failed. */
    list: (id: string): MeetingAsk[] =>
      readAsks(dirOf(id)).map((ask) =>
        ask.status === 'answering' && !answering.has(id)
          ? { ...ask, status: 'failed', answer: LIVE_COPY.failed }
          : ask,
      ),

    /** Returns the new question at once; the answer is sent as an event. */
    ask(id: string, given: unknown): MeetingAsk {
      const question = typeof given === 'string' ? cut(given.trim(), MAX_QUESTION_CHARS) : ''
      if (!question) throw new Error(LIVE_COPY.empty)
      // Nothing is awaited between this check and `answering.add`, so two calls cannot both get
      // past it.
      if (answering.has(id)) throw new Error(LIVE_COPY.busy)
      const earlier = readAsks(dirOf(id))
      if (earlier.length >= MAX_ASKS) throw new Error(LIVE_COPY.full)
      const lines = readLines(dirOf(id))
      // `upToSec` is the end of the last line heard so far, or 0 before the first: it marks how
      // much of the talk the answer can draw on.
      const ask: MeetingAsk = {
        id: randomUUID(),
        question,
        status: 'answering',
        answer: null,
        askedAt: deps.now(),
        upToSec: lines.at(-1)?.end ?? 0,
      }
      const prompt = { title: deps.titleOf(id), lines, earlier, question }
      // Written before the meeting is marked as busy: if this throws, the next question is not
      // blocked.
      writeAsks(dirOf(id), [...earlier, ask])
      answering.add(id)
      log('meeting.ask', { id, ask: ask.id, chars: question.length, lines: lines.length })
      emit({ type: 'meeting.ask', meetingId: id, ask })
      // Not awaited, so the caller gets the question at once. Both outcomes end in `storeAnswer`,
      // which alone lifts the busy mark.
      deps.ask({ meetingId: id, prompt }).then(
        (answer) => storeAnswer(id, ask, answer),
        (error) => storeAnswer(id, ask, { ok: false, error: errorText(error) }),
      )
      return ask
    },
  }
}
