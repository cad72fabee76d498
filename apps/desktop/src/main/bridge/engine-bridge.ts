import { ENGINE_CHANNELS, type EngineReply, fields } from '@pelmoria/contract'
import type { Engine } from '@pelmoria/engine'
import type { AppWindow, Sender } from '../platform'
import { type Ipc, push, serve } from './serve'
import { type EngineCaller, watchKeeper } from './watch-keeper'

interface EngineBridge {
  ipc: Ipc
  engine: Pick<Engine, 'call' | 'onEvent'>
  /** The windows that are open at this moment. Their pages may call the engine, and get its events. */
  windows(): AppWindow[]
}

/** Answers the engine calls of the application's pages and hands them every engine event. */
export const registerIpc = ({ ipc, engine, windows }: EngineBridge): void => {
  const call = engine.call as unknown as EngineCaller
  const watches = watchKeeper(call)

  const answer = async (sender: Sender, request: unknown): Promise<EngineReply> => {
    const given = fields(request)
    const [method, params] = [String(given.method), fields(given.params)]
    const recordSuccess = watches.beforeCall(sender, method, params)
    try {
      const result = await call(method, params)
      recordSuccess()
      return { result }
    } catch (error) {
      return { error: error instanceof Error ? error.message : String(error) }
    }
  }

  const refused = (): EngineReply => ({ error: 'unauthorized' })
  serve(ipc, ENGINE_CHANNELS, { from: windows, refused }, { call: answer })
  engine.onEvent((event) => push(windows(), ENGINE_CHANNELS, 'onEvent', event))
}
