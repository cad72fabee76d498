import { MonitorIcon } from '../../kit'
import { UI } from '../../texts'
import type { BlockProps } from './block'
import { NoteCard } from './note-card'

/** The outcome of an order to a remote PC. */
export const DispatchNote = ({ message: { text } }: BlockProps) => (
  <NoteCard head={UI.dispatchNote} icon={MonitorIcon}>
    <p className="whitespace-pre-wrap wrap-anywhere">{text}</p>
  </NoteCard>
)
