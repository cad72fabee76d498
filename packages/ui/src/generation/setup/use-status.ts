import type { EngineClient, EngineEvent, MethodName, MethodParams, MethodResult } from '@pelmoria/contract'
import { useFollowedState } from '../../client/use-followed-state'

/**
 * Reads a status, then updates it from events; `statusIn` returns the status that an event carries. Undefined until the
 * status is known, and after a failed read.
 */
export const useStatus = <Method extends MethodName>(
  client: EngineClient,
  method: Method,
  statusIn: (event: EngineEvent) => MethodResult<Method> | undefined,
) => {
  const [status, { reload }] = useFollowedState<MethodResult<Method> | undefined>(client, method, {
    known: undefined,
    ask: () => client.call(method, {} as MethodParams<Method>).catch(() => undefined),
    apply: (now, event) => statusIn(event) ?? now,
  })
  return { status, reload }
}
