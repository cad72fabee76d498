import type { EngineWorld } from '../engine-world'
import type { Stores } from './stores'

/** What all wiring in this folder gets. An area with a folder of its own names only the pieces that it uses. */
export interface BaseNeeds {
  world: EngineWorld
  stores: Stores
}
