import type { DesignFrame, DesignMessage } from '@pelmoria/contract'
import { createContext, type RefObject } from 'react'

/** The callbacks of nodes. A `key` is the node key of a frame or a card. */
export interface CanvasHandlers {
  message(frame: DesignFrame, key: string, message: DesignMessage): void
  pick(key: string): void
  fitFrame(key: string): void
  fitSection(id: string): void
  /** Moves a section by an offset in canvas units. Saved only when `done`. */
  moveSection(id: string, dx: number, dy: number, done: boolean): void
  importDeck(deck: string): void
}

/** A ref, so that a change of the tab's state does not render all nodes. */
export const Handlers = createContext<RefObject<CanvasHandlers | null>>({ current: null })
