import type { EngineEvent, EngineReply } from '../engine-api'
import type { Channels } from './channels'

/** The page's `EngineClient` is built on these in a window of the desktop application. */
export interface ShellEngine {
  call(request: { method: string; params: unknown }): Promise<EngineReply>
  onEvent(listener: (event: EngineEvent) => void): () => void
}

export const ENGINE_CHANNELS: Channels<ShellEngine> = {
  call: ['request', 'engine:call'],
  onEvent: ['push', 'engine:event'],
}
