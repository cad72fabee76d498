import type { HandoffLink } from '@pelmoria/contract'
import { Disclosure } from '../../kit'
import { UI } from '../../texts'
import { ChatMarkdown } from '../markdown/chat-markdown'
import { anchorOf } from '../messages/anchor'
import type { BlockProps } from '../messages/block'
import { OpenSessionButton } from '../messages/open-session-button'
import { splitNote } from './fold-handed-over'

type Props = {
  /** The element's id, so that a click on a line of `TurnMarks` can scroll to it. */
  id?: string
  text: string
  /** The conversation on the other side of the handoff. */
  handoff?: HandoffLink
  /** The handoff note, in the conversation that wrote it. In the next conversation the note is a part of `text`. */
  note?: string
}

/** Shows where a long conversation continues, or which one it continues. */
export const HandoffCard = ({ id, text, handoff, note }: Props) => {
  const shown = note === undefined ? splitNote(text) : { head: text, note }
  return (
    <div id={id} className="flex flex-col gap-2 rounded-xl border border-border px-4 py-3 text-sm">
      <div className="flex items-start gap-3">
        <p className="min-w-0 flex-1 py-1 wrap-anywhere">{shown.head}</p>
        <OpenSessionButton link={handoff} />
      </div>
      {shown.note && (
        <Disclosure label={UI.handoffNoteLabel} startsOpen={note === undefined}>
          <div className="pt-2">
            <ChatMarkdown text={shown.note} />
          </div>
        </Disclosure>
      )}
    </div>
  )
}

export const HandoffMessage = ({ message: { text, meta } }: BlockProps) => (
  <HandoffCard text={text} handoff={meta?.handoff} />
)

/** Shown in the chat instead of the system's long handoff request to the agent. */
export const HandoffRequest = ({ message: { id, meta } }: BlockProps) => (
  <p id={anchorOf(id)} className="text-right text-xs text-muted-foreground">
    {meta?.handoff ? UI.handoffStarted : UI.handoffRequest}
  </p>
)
