import type { EngineReply } from '@pelmoria/contract'
import type { Engine } from '@pelmoria/engine'
import type { AppWindow, DesktopPlatform } from '../platform'
import { type EngineCaller, WatchKeeper } from './watch-keeper'

interface EngineBridge {
  platform: Pick<DesktopPlatform, 'handle'>
  engine: Pick<Engine, 'call' | 'onEvent'>
  /** The windows that may ask the engine and hear its events, as they are now. */
  windows(): AppWindow[]
}

/** Answers the engine calls of trusted pages and hands them every engine event. */
export const registerEngineBridge = ({ platform, engine, windows }: EngineBridge): void => {
  const call = engine.call as unknown as EngineCaller
  const keeper = new WatchKeeper(call)

  platform.handle('engine:call', async (sender, request): Promise<EngineReply> => {
    if (!sender.trustedBy(...windows())) return { error: 'unauthorized' }
    const { method, params } = readCall(request)
    const answered = keeper.asked(sender.window, method, params)
    try {
      const result = await call(method, params)
      answered()
      return { result }
    } catch (error) {
      return { error: error instanceof Error ? error.message : String(error) }
    }
  })

  engine.onEvent((event) => {
    for (const window of windows()) window.send('engine:event', event)
  })
}

const readCall = (request: unknown): { method: string; params: object } => {
  const { method, params } = (request ?? {}) as { method?: unknown; params?: unknown }
  return { method: String(method), params: typeof params === 'object' && params !== null ? params : {} }
}
