import type { EngineEvent, EngineReply } from '../engine-api'
import type { Channels } from './channels'

/** In the desktop application's windows, the page's `EngineClient` uses these functions. */
export interface ShellEngine {
  call(request: { method: string; params: unknown }): Promise<EngineReply>
  onEvent(listener: (event: EngineEvent) => void): () => void
}

export const ENGINE_CHANNELS: Channels<ShellEngine> = {
  call: ['request', 'engine:call'],
  onEvent: ['push', 'engine:event'],
}
