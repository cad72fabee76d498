import {
  type EngineClient,
  formatMeetingClock,
  type LiveLine,
  MAX_QUESTION_CHARS,
  type MeetingAsk,
  type MeetingView,
} from '@pelmoria/contract'
import { memo, useEffect, useRef, useState } from 'react'
import { useStickToEnd } from '../../chat'
import { useChange } from '../../client/use-change'
import { Button, caretToEnd, classes, fieldClass, Notice, ScrollArea, useComposition } from '../../kit'
import { draftKeyOf, useKeptState } from '../../unsaved'
import { meetingErrorCode, messageOr } from '../error-texts'
import { LIVE_COPY as COPY } from '../texts'
import { type LiveView, useLiveView } from './live-view'
import { sendKeys } from './send-keys'

const QUIET = 'text-sm text-muted-foreground'
const SECTION = 'flex flex-col gap-2'

type Props = { client: EngineClient; meeting: MeetingView }

/** The copilot and the live transcript of a microphone meeting. Both stay after the meeting has ended. */
export const MeetingLive = ({ client, meeting }: Props) => {
  const live = useLiveView(client, meeting.id)
  const recording = meeting.status === 'recording'
  if (!live || (!recording && live.lines.length + live.asks.length === 0)) return null
  if (live.older) return <p className={QUIET}>{COPY.older}</p>
  return (
    <>
      <section aria-label={COPY.copilot} className={SECTION}>
        <h3 className="text-sm font-semibold">{COPY.copilot}</h3>
        {live.asks.length === 0 && <p className={QUIET}>{COPY.noAsks}</p>}
        <div aria-live="polite" className={classes(SECTION, 'empty:hidden')}>
          {live.asks.map((ask) => (
            <Ask key={ask.id} {...ask} />
          ))}
        </div>
        <AskField
          client={client}
          meeting={meeting}
          answering={live.asks.some(({ status }) => status === 'answering')}
        />
      </section>
      <Transcript {...live} recording={recording} />
    </>
  )
}

const Ask = ({ question, status, answer, upToSec }: MeetingAsk) => (
  <div className="flex flex-col gap-1 rounded-xl bg-muted px-3 py-2.5 text-sm whitespace-pre-wrap wrap-anywhere">
    <p className="font-semibold">{question}</p>
    {status === 'answering' && <p className={QUIET}>{COPY.answering}</p>}
    {status === 'failed' && (
      <Notice tone="failed" role="none">
        {answer}
      </Notice>
    )}
    {status === 'done' && <p>{answer}</p>}
    {status === 'done' && <p className="text-xs text-muted-foreground">{COPY.upTo(upToSec)}</p>}
  </div>
)

const askFailure = (error: unknown) => messageOr(meetingErrorCode(error), COPY.failed)

const NO_QUESTION = { text: '' }

const AskField = ({ client, meeting: { id }, answering }: Props & { answering: boolean }) => {
  const [{ text }, setDraft] = useKeptState(`${draftKeyOf(client, id)}:question`, NO_QUESTION)
  const [problem, setProblem] = useState<string | null>(null)
  const { busy, change } = useChange(setProblem, askFailure)
  const { afterComposition, compositionProps } = useComposition()
  const question = text.trim()
  const blocked = !question || answering || busy
  const field = useRef<HTMLTextAreaElement>(null)
  useEffect(() => caretToEnd(field.current), [])
  const ask = () => {
    if (blocked) return
    field.current?.focus() // for the next question: a tap on the button has closed a phone's keyboard
    change(async () => {
      await client.call('meeting.ask', { id, question })
      // Text that was typed during the call stays as the next question.
      afterComposition(() =>
        setDraft((now) => (now.text.startsWith(text) ? { text: now.text.slice(text.length) } : now)),
      )
    })
  }
  return (
    <>
      <div className="flex items-end gap-2">
        <textarea
          {...compositionProps}
          ref={field}
          aria-label={COPY.copilot}
          placeholder={COPY.placeholder}
          rows={2}
          maxLength={MAX_QUESTION_CHARS}
          value={text}
          onChange={({ target }) => setDraft({ text: target.value })}
          onKeyDown={sendKeys(ask)}
          className={fieldClass('resize-none')}
        />
        <Button className="shrink-0" disabled={blocked} onClick={ask}>
          {COPY.ask}
        </Button>
      </div>
      {problem && <Notice tone="failed">{problem}</Notice>}
    </>
  )
}

const Transcript = ({ state, lines, recording }: LiveView & { recording: boolean }) => {
  const note = COPY.state[state]
  return (
    <section aria-label={COPY.transcript} className={SECTION}>
      <div className="flex items-baseline gap-2">
        <h3 className="text-sm font-semibold">{COPY.transcript}</h3>
        {recording && state === 'live' && <span className="text-xs text-danger">{COPY.listening}</span>}
      </div>
      {note && <Notice tone="waiting">{note}</Notice>}
      {lines.length === 0 && recording && !note && <p className={QUIET}>{COPY.noLines}</p>}
      {lines.length > 0 && <Lines lines={lines} recording={recording} />}
    </section>
  )
}

const Lines = ({ lines, recording }: Pick<LiveView, 'lines'> & { recording: boolean }) => {
  const { scroller, column } = useStickToEnd()
  return (
    // An ended meeting is shown from its beginning, a running one from its end.
    <ScrollArea
      ref={recording ? scroller : undefined}
      label={COPY.transcript}
      className="max-h-72 rounded-xl border px-3 py-2"
    >
      <div ref={column}>
        {lines.map((line) => (
          <Line key={line.start} {...line} />
        ))}
      </div>
    </ScrollArea>
  )
}

const Line = memo(({ start, text }: LiveLine) => (
  <p className="flex items-baseline gap-3 py-0.5 text-sm">
    <span className="shrink-0 text-xs text-muted-foreground tabular-nums">{formatMeetingClock(start)}</span>
    <span className="min-w-0 wrap-anywhere">{text}</span>
  </p>
))
