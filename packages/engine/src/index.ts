export { createEngine } from './engine/create-engine'
export type { Engine } from './engine/engine'
export type { EngineWorld } from './engine/engine-world'
export { pcIdFor } from './engine/pc-id'
