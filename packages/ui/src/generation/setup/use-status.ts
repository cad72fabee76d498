import type { EngineClient, EngineEvent, MethodName, MethodParams, MethodResult } from '@pelmoria/contract'
import { useCallback, useEffect, useEffectEvent, useState } from 'react'

/**
 * A status that an event brings whole after each change; `told` takes it from there. Undefined until it is there, and
 * after it could not be read.
 */
export const useStatus = <Method extends MethodName>(
  client: EngineClient,
  method: Method,
  told: (event: EngineEvent) => MethodResult<Method> | undefined,
) => {
  const [status, setStatus] = useState<MethodResult<Method>>()
  const load = useCallback(
    async (params: MethodParams<Method>) =>
      setStatus(await client.call(method, params).catch(() => undefined)),
    [client, method],
  )
  const hear = useEffectEvent((event: EngineEvent) => {
    const next = told(event)
    if (next !== undefined) setStatus(next)
  })
  useEffect(() => {
    load({} as MethodParams<Method>)
    return client.onEvent((event) => hear(event))
  }, [client, load])
  return { status, load }
}
