import type { DesignFrame, DesignMessage } from '@pelmoria/contract'
import { createContext, type RefObject } from 'react'

/** What nodes ask of the tab. A `key` is a frame's or a card's node key. */
export interface CanvasHandlers {
  message(frame: DesignFrame, key: string, message: DesignMessage): void
  pick(key: string): void
  fitFrame(key: string): void
  fitSection(id: string): void
  /** The offset is in canvas units. Until `done` it is only shown. */
  moveSection(id: string, dx: number, dy: number, done: boolean): void
  importDeck(deck: string): void
}

/** Read at the moment of a call, so that a change of the tab's state draws no node again. */
export const Handlers = createContext<RefObject<CanvasHandlers | null>>({ current: null })
