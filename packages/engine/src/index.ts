export { createEngine } from './assembly/create-engine'
export type { Engine } from './assembly/engine'
export type { EngineWorld } from './assembly/engine-world'
export { pcIdFor } from './assembly/pc-id'
