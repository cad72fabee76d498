import type { EngineWorld } from '../engine-world'
import type { Stores } from './stores'

/** What all functions in this folder receive. An area with its own folder receives only what it uses. */
export interface BaseNeeds {
  world: EngineWorld
  stores: Stores
}
