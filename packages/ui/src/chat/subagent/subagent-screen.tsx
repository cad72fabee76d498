/*
 * Shows a sub-agent's transcript above a message box. `followSubagent` hands each new state
 * straight to the `show` setter, so the messages and the latest error arrive together. A written
 * message goes to the parent's conversation through `session.send`, with the sub-agent named in
 * the call, and the line above the box then tells how that went.
 */
import type { EngineClient } from '@pelmoria/contract'
import { useEffect, useRef, useState } from 'react'
import { ArrowLeftIcon, BusyDot, Button, focusField, Notice, surfaceClass } from '../../kit'
import { UI } from '../../texts'
import { draftKeyOf } from '../../unsaved'
import { ChatHeader } from '../chat-header'
import { emptyChat } from '../chat-state'
import { attachmentsOf } from '../composer/attachments'
import { Composer, type OutgoingMessage } from '../composer/composer'
import { Transcript } from '../transcript'
import { followSubagent, type SubagentState } from './follow-subagent'

type Props = {
  client: EngineClient
  /** The conversation whose agent started the sub-agent. */
  sessionKey: string
  id: string
  parentTitle: string
  onBack: () => void
}

/**
 * What a sub-agent was asked and has done, with a message box whose text its parent agent passes on. Mount a new one
 * for each sub-agent.
 */
export const SubagentScreen = ({ client, sessionKey, id, parentTitle, onBack }: Props) => {
  const [{ transcript, error }, show] = useState<SubagentState>({})
  // The returned unsubscribe function serves as the effect's cleanup. The state is not cleared
  // when `id` changes, so without a new mount the former transcript would stay until the next
  // answer.
  useEffect(() => followSubagent(client, { key: sessionKey, id }, show), [client, sessionKey, id])
  const [note, setNote] = useState<string | null>(null)
  const composer = useRef<HTMLTextAreaElement>(null)
  // The screen's code may arrive after the navigation that focuses the composer.
  useEffect(() => focusField(composer.current), [])
  // The key contains both ids, so two sub-agents of one conversation do not share a draft.
  const draftKey = draftKeyOf(client, `subagent:${sessionKey}:${id}`)
  const title = transcript?.subagent.title ?? ''

  // A failed call does not reject here: its message replaces the note, and the composer gets
  // false.
  const send = async (message: OutgoingMessage) => {
    setNote(null)
    try {
      // The message is spread first, so that its fields cannot replace the ones set here.
      await client.call('session.send', {
        ...message,
        key: sessionKey,
        now: true,
        subagent: { id, title },
      })
      setNote(UI.subagentSent(parentTitle))
      return true
    } catch (problem) {
      setNote((problem as Error).message)
      return false
    }
  }

  // `Transcript` takes a whole chat state, so the messages are laid over an empty one. Before the
  // first answer there is no title, and the section is labelled by its parent instead.
  return (
    <section
      aria-label={title || UI.subagentOf(parentTitle)}
      className={surfaceClass('flex min-w-90 flex-1 flex-col overflow-hidden')}
    >
      <Transcript
        state={{ ...emptyChat({ kind: 'session', key: sessionKey }), messages: transcript?.messages ?? [] }}
        header={
          <>
            <ChatHeader
              lead={
                <Button variant="ghost" size="sm" className="-ml-2" onClick={onBack}>
                  <ArrowLeftIcon size={14} />
                  {UI.subagentBack}
                </Button>
              }
              title={title}
              subtitle={UI.subagentOf(parentTitle)}
              tools={transcript?.subagent.status === 'running' && <Running />}
            />
            {error && (
              <Notice tone="failed" className="relative bg-background px-5 py-2">
                {error}
              </Notice>
            )}
          </>
        }
      />
      <Composer
        ref={composer}
        draftKey={draftKey}
        attachments={attachmentsOf(draftKey, client)}
        placeholder={UI.subagentComposer}
        onSend={send}
        above={
          <Notice tone="quiet" className="px-4 pb-2 text-xs">
            {note ?? UI.subagentRelay(parentTitle)}
          </Notice>
        }
      />
    </section>
  )
}

/**
 * This also disappears when a poll fails, since the status is then given as stopped.
 */
const Running = () => (
  <span role="status" className="flex shrink-0 items-center gap-2 text-xs font-medium">
    <BusyDot />
    {UI.subagentRunning}
  </span>
)
