import {
  type EngineClient,
  type EngineEvent,
  type OtherPcsAnswer,
  RemoteCallError,
  type ShellOtherPcs,
} from '@pelmoria/contract'
import { setPcKeyPrefix } from '../unsaved'

const resultOf = async <Result>(asked: Promise<OtherPcsAnswer<Result>>): Promise<Result> => {
  const answer = await asked
  if ('error' in answer) throw new RemoteCallError(answer.error, answer.code)
  return answer.result
}

/** The shell's operations on other PCs. The shell returns errors as values; these functions throw them. */
export const otherPcsApi = (bridge: ShellOtherPcs) => ({
  list: () => resultOf(bridge.list()),
  pair: (id: string) => resultOf(bridge.pair(id)),
  cancelPair: (id: string) => resultOf(bridge.cancelPair(id)),
  connect: (id: string) => resultOf(bridge.connect(id)),
  call: (id: string, method: string, params: unknown) => resultOf(bridge.call(id, method, params)),
  unpair: (id: string) => resultOf(bridge.unpair(id)),
  onEvent: bridge.onEvent,
})

export type OtherPcsApi = ReturnType<typeof otherPcsApi>

/** The engine client for another PC. It subscribes to the shell's events only while it has listeners. */
export const otherPcClient = (api: Pick<OtherPcsApi, 'call' | 'onEvent'>, pcId: string): EngineClient => {
  const listeners = new Set<(event: EngineEvent) => void>()
  let unsubscribe: (() => void) | undefined
  const client: EngineClient = {
    call: ((method, params) => api.call(pcId, method, params)) as EngineClient['call'],
    onEvent(listener) {
      listeners.add(listener)
      unsubscribe ??= api.onEvent((pcEvent) => {
        if (pcEvent.type !== 'event' || pcEvent.pcId !== pcId) return
        for (const notify of [...listeners]) notify(pcEvent.event)
      })
      return () => {
        listeners.delete(listener)
        if (listeners.size > 0) return
        unsubscribe?.()
        unsubscribe = undefined
      }
    },
  }
  setPcKeyPrefix(client, pcId)
  return client
}
