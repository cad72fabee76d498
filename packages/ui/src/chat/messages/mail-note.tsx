import { MailIcon } from '../../kit'
import { UI } from '../../texts'
import { WrittenText } from '../markdown/written-text'
import type { BlockProps } from './block'
import { NoteCard } from './note-card'

/** What the mail autopilot tells. It quotes other people's mail, so it is never read as Markdown. */
export const MailNote = ({ message }: BlockProps) => (
  <NoteCard icon={MailIcon} head={UI.mailNote}>
    <WrittenText text={message.text} />
  </NoteCard>
)
