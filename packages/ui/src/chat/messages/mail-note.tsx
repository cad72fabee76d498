import { MailIcon } from '../../kit'
import { UI } from '../../texts'
import type { BlockProps } from './block'
import { NoteCard } from './note-card'

/** What the mail autopilot tells. It quotes other people's mail, so it is never read as Markdown. */
export const MailNote = ({ message }: BlockProps) => (
  <NoteCard icon={MailIcon} head={UI.mailNote}>
    <p className="wrap-anywhere whitespace-pre-wrap">{message.text}</p>
  </NoteCard>
)
