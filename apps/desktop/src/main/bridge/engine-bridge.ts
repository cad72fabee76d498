import { ENGINE_CHANNELS, type EngineReply } from '@pelmoria/contract'
import type { Engine } from '@pelmoria/engine'
import type { AppWindow, Sender } from '../platform'
import { type Ipc, push, serve } from './serve'
import { type EngineCaller, WatchKeeper } from './watch-keeper'

interface EngineBridge {
  ipc: Ipc
  engine: Pick<Engine, 'call' | 'onEvent'>
  /** The windows that may call the engine and get its events, as they are now. */
  windows(): AppWindow[]
}

/** Answers the engine calls of trusted pages and hands them every engine event. */
export const registerIpc = ({ ipc, engine, windows }: EngineBridge): void => {
  const call = engine.call as unknown as EngineCaller
  const keeper = new WatchKeeper(call)

  const answer = async (sender: Sender, request: unknown): Promise<EngineReply> => {
    const { method, params } = readCall(request)
    const answered = keeper.asked(sender.window, method, params)
    try {
      const result = await call(method, params)
      answered()
      return { result }
    } catch (error) {
      return { error: error instanceof Error ? error.message : String(error) }
    }
  }

  serve(ipc, ENGINE_CHANNELS, { from: windows, refused: () => ({ error: 'unauthorized' }) }, { call: answer })
  engine.onEvent((event) => push(windows(), ENGINE_CHANNELS, 'onEvent', event))
}

const readCall = (request: unknown): { method: string; params: object } => {
  const { method, params } = (request ?? {}) as { method?: unknown; params?: unknown }
  return { method: String(method), params: typeof params === 'object' && params !== null ? params : {} }
}
