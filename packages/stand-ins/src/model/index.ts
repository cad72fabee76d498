export { limitReached } from './claude-wire'
export { type ModelServer, startModelServer } from './model-server'
export type { Answer, ModelInput, Piece, Script } from './script'
