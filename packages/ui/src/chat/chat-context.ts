import type { SessionView } from '@pelmoria/contract'
import type { DocPick } from '../docs'
import type { ChatGraphs } from '../generation'
import type { ModList } from '../mods'
import type { ChatSlides } from '../slides'
import type { ChatState } from './chat-state'
import type { OpenSession } from './messages/open-session-context'

/** What the chat hands to the element beside it. */
export interface ChatContext {
  state: ChatState
  /** Null for the assistant, and until it is known. */
  view: SessionView | null
  /** A place in the chat's header for the rail's buttons; null until it is drawn. */
  toolbarSlot: HTMLElement | null
  /** Puts words into the composer: in place of its text, or with `keep` after it. */
  followUp: (text: string, keep?: boolean) => void
  /** Shows a document in the rail. */
  openDoc: (name: string) => void
  /** The latest request to show a document. */
  docAsk?: DocPick
  mods: ModList
  /** Shows a deck in the rail, or in the slides' own window. Absent without the slides app. */
  openSlides?: (deck: string) => void
  /** The request that `openSlides` has made. */
  deckAsk: ChatSlides['deckAsk']
  /** The conversation's key as last known. */
  slidesKey: string | null
  graphs: ChatGraphs
  /** Interrupts the running turn. */
  onStopAi: () => void
  /** Absent where no other conversation can be opened. */
  openSession?: OpenSession
}
