import { type EngineClient, type MeetingView, sharedMinutes } from '@pelmoria/contract'
import { useEffect, useState } from 'react'
import { ChatMarkdown } from '../../chat'
import { isLinkDown } from '../../client/link-down'
import { Badge, Notice, ScrollArea } from '../../kit'
import { errorText, notMadeText } from '../error-texts'
import { MEETING_COPY, WAITING_TEXT } from '../texts'

const NOTES_SECTION = /(^|\n)## 메모\r?\n((?:[\s\S]*?\n)??)## 대화(?:\r?\n(?:\r?\n)?|$)/
/** Finds the first line that is neither a list entry nor blank. */
const NOT_A_NOTE = /^(?! *- |\s*$)/m

/**
 * Removes the list of notes: the notes column shows them, and the transcript repeats them. Text that the person wrote
 * below the list stays.
 */
export const withoutNotesSection = (markdown: string): string =>
  markdown.replace(NOTES_SECTION, (_, before: string, notes: string) => {
    const own = notes.search(NOT_A_NOTE)
    return before + (own < 0 ? '' : notes.slice(own))
  })

/**
 * The minutes. Reloaded when the meeting changes and when the window gets the focus, since the person may have edited
 * the file. `known`: the text that was read just before.
 */
const useMinutes = (client: EngineClient, meeting: MeetingView, known?: string) => {
  const [minutes, setMinutes] = useState<{ markdown?: string; error?: string }>({ markdown: known })
  useEffect(() => {
    if (meeting.status !== 'done') return
    let current = true
    const load = () =>
      void client.call('meeting.minutes', { id: meeting.id }).then(
        ({ markdown }) => current && setMinutes((now) => (now.markdown === markdown ? now : { markdown })),
        (error) =>
          current &&
          // While the connection is down, the minutes on screen stay.
          setMinutes((now) => (now.markdown && isLinkDown(error) ? now : { error: errorText(error) })),
      )
    load()
    window.addEventListener('focus', load)
    return () => {
      current = false
      window.removeEventListener('focus', load)
    }
  }, [client, meeting])
  return minutes
}

export const Minutes = ({ client, meeting }: { client: EngineClient; meeting: MeetingView }) => {
  const { markdown, error } = useMinutes(client, meeting)
  const { status } = meeting
  if (status === 'failed') return <Notice tone="failed">{notMadeText(meeting.error)}</Notice>
  if (status !== 'done') {
    const lines = [meeting.isCut && MEETING_COPY.cut, WAITING_TEXT[status]].filter(Boolean)
    return <p className="text-sm text-muted-foreground">{lines.join(' · ')}</p>
  }
  if (error) return <Notice tone="failed">{error}</Notice>
  if (markdown === undefined) return null
  return (
    <div className="border-t pt-4">
      <ChatMarkdown text={withoutNotesSection(markdown)} fromStart />
    </div>
  )
}

/**
 * The minutes as a room gets them: also with the list of notes, whose quotes the person has not seen on the meeting's
 * screen.
 */
export const SentMinutes = ({
  client,
  meeting,
  known,
}: {
  client: EngineClient
  meeting: MeetingView
  known: string
}) => {
  const { markdown, error } = useMinutes(client, meeting, known)
  if (markdown === undefined) return <Notice tone="failed">{error}</Notice>
  const { title, speakers } = sharedMinutes(markdown, meeting)
  return (
    <>
      <p className="mb-1 text-xs text-muted-foreground">{MEETING_COPY.sent}</p>
      <ScrollArea label={MEETING_COPY.sent} className="mb-3 max-h-[40vh] rounded-lg border p-3">
        <p className="font-semibold wrap-anywhere">{title}</p>
        <p className="my-2 flex flex-wrap gap-1">
          {speakers.map((name) => (
            <Badge key={name} tone="quiet">
              {name}
            </Badge>
          ))}
        </p>
        <ChatMarkdown text={markdown} fromStart />
      </ScrollArea>
    </>
  )
}
