import { ENGINE_CHANNELS, type EngineReply } from '@pelmoria/contract'
import type { Engine } from '@pelmoria/engine'
import type { AppWindow, Sender } from '../platform'
import { type Ipc, push, serve } from './serve'
import { type EngineCaller, watchKeeper } from './watch-keeper'

interface EngineBridge {
  ipc: Ipc
  engine: Pick<Engine, 'call' | 'onEvent'>
  /** The windows that are open at this moment. They get the engine's events. */
  windows(): AppWindow[]
  trusted(sender: Sender): boolean
}

/** Answers the engine calls of trusted pages and hands them every engine event. */
export const registerIpc = ({ ipc, engine, windows, trusted }: EngineBridge): void => {
  const call = engine.call as unknown as EngineCaller
  const watches = watchKeeper(call)

  const answer = async (sender: Sender, request: unknown): Promise<EngineReply> => {
    if (!trusted(sender)) return { error: 'unauthorized' }
    const { method, params } = readCall(request)
    const recordSuccess = watches.beforeCall(sender, method, params)
    try {
      const result = await call(method, params)
      recordSuccess()
      return { result }
    } catch (error) {
      return { error: error instanceof Error ? error.message : String(error) }
    }
  }

  serve(ipc, ENGINE_CHANNELS, { from: 'any page' }, { call: answer })
  engine.onEvent((event) => push(windows(), ENGINE_CHANNELS, 'onEvent', event))
}

const readCall = (request: unknown): { method: string; params: object } => {
  const { method, params } = (request ?? {}) as { method?: unknown; params?: unknown }
  return { method: String(method), params: typeof params === 'object' && params !== null ? params : {} }
}
