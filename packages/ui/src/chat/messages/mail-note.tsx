import { MailIcon } from '../../kit'
import { UI } from '../../texts'
import { WrittenText } from '../markdown/written-text'
import type { BlockProps } from './block'
import { NoteCard } from './note-card'

/** A message of the mail autopilot. It quotes other people's mail, so it is never rendered as Markdown. */
export const MailNote = ({ message }: BlockProps) => (
  <NoteCard icon={MailIcon} head={UI.mailNote}>
    <WrittenText text={message.text} />
  </NoteCard>
)
