import type { EngineClient, EngineEvent, MethodName, MethodParams, MethodResult } from '@pelmoria/contract'
import { useFollowedState } from '../../client/use-followed-state'

/**
 * A status that an event brings whole after each change; `told` takes it from there. Undefined until it is there, and
 * after it could not be read.
 */
export const useStatus = <Method extends MethodName>(
  client: EngineClient,
  method: Method,
  told: (event: EngineEvent) => MethodResult<Method> | undefined,
) => {
  const [status, { reload }] = useFollowedState<MethodResult<Method> | undefined>(client, method, {
    known: undefined,
    ask: () => client.call(method, {} as MethodParams<Method>).catch(() => undefined),
    apply: (now, event) => told(event) ?? now,
  })
  return { status, reload }
}
