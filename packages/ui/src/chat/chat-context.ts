import type { SessionView } from '@pelmoria/contract'
import type { ChatDocs } from '../docs'
import type { ChatGraphs } from '../generation'
import type { ModList } from '../mods'
import type { ChatSlides } from '../slides'
import type { ChatState } from './chat-state'
import type { OpenSession } from './messages/open-session-context'

/** What the chat gives to the rail beside it. */
export interface ChatContext {
  state: ChatState
  /** The open conversation; null for the assistant, and until it has loaded. */
  view: SessionView | null
  /** A place in the chat's header for the rail's buttons; null until it is drawn. */
  toolbarSlot: HTMLElement | null
  /** Puts text into the composer: in place of the draft, or with `keep` below it. */
  followUp: (text: string, keep?: boolean) => void
  docs: ChatDocs
  mods: ModList
  slides: ChatSlides
  graphs: ChatGraphs
  /** Interrupts the running turn. */
  onStopAi: () => void
  /** Absent where no other conversation can be opened. */
  openSession?: OpenSession
}
