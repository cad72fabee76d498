import type { EngineClient, MeetingView } from '@pelmoria/contract'
import { useEffect, useState } from 'react'
import { ChatMarkdown } from '../../chat'
import { Notice } from '../../kit'
import { notMadeText, reason } from '../error-texts'
import { WAITING_TEXT } from '../texts'

/** The notes column shows the notes, and the conversation carries them again. */
export const withoutNotesSection = (markdown: string): string =>
  markdown.replace(/(^|\n)## 메모\r?\n(?:[\s\S]*?\n)??## 대화(?:\r?\n(?:\r?\n)?|$)/, '$1')

/** Loaded again with every change of the meeting, so that they follow new names and notes. */
const useMinutes = (client: EngineClient, meeting: MeetingView) => {
  const [minutes, setMinutes] = useState<{ markdown?: string; error?: string }>({})
  useEffect(() => {
    if (meeting.status !== 'done') return
    let current = true
    client.call('meeting.minutes', { id: meeting.id }).then(
      ({ markdown }) => current && setMinutes({ markdown }),
      (error) => current && setMinutes({ error: reason(error) }),
    )
    return () => {
      current = false
    }
  }, [client, meeting])
  return minutes
}

export const Minutes = ({ client, meeting }: { client: EngineClient; meeting: MeetingView }) => {
  const { markdown, error } = useMinutes(client, meeting)
  const { status } = meeting
  if (status === 'failed') return <Notice tone="failed">{notMadeText(meeting.error)}</Notice>
  if (status !== 'done') return <p className="text-sm text-muted-foreground">{WAITING_TEXT[status]}</p>
  if (error) return <Notice tone="failed">{error}</Notice>
  if (markdown === undefined) return null
  return (
    <div className="border-t pt-4">
      <ChatMarkdown text={withoutNotesSection(markdown)} fromStart />
    </div>
  )
}
