import type { EventListener, HandlerFamily } from '../core'

/** One area of the engine as it runs, with only the members that it has a use for. */
export interface Area {
  /** The families of engine methods that it answers. */
  methods?: readonly HandlerFamily[]
  /** Hears every event before the pages do. */
  onEvent?: EventListener
  start?(): unknown
  /** Done when nothing of the area is at work any more. */
  stop?(): unknown
}
