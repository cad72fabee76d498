import { MailIcon } from '../../kit'
import { UI } from '../../texts'
import type { BlockProps } from './block'
import { NoteFrame } from './note-frame'

/** What the mail autopilot tells. It quotes other people's mail, so it is never read as Markdown. */
export const MailNote = ({ message }: BlockProps) => (
  <NoteFrame Icon={MailIcon} head={UI.mailNote}>
    <p className="wrap-anywhere whitespace-pre-wrap">{message.text}</p>
  </NoteFrame>
)
