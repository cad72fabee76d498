import type { EngineClient } from '@pelmoria/contract'
import { useEffect, useEffectEvent } from 'react'
import { hasDecisionBox } from './use-decisions'

/** A request from outside the page, such as a tapped notification. A new `seq` other than 0 is a new request. */
export type OpenDecisions = { seq: number; done: () => void }

/** Opens the decisions screen on request. Older engines have no decisions; the request is then ignored. */
export const useOpenDecisions = (
  client: EngineClient,
  request: OpenDecisions | undefined,
  open: () => void,
) => {
  const openIfSupported = useEffectEvent((supported: boolean) => {
    if (supported) open()
    request?.done()
  })
  const seq = request?.seq
  useEffect(() => {
    if (!seq) return
    let latest = true
    client
      .call('project.list', {})
      .then(hasDecisionBox, () => false)
      .then((supported) => latest && openIfSupported(supported))
    return () => {
      latest = false
    }
  }, [client, seq])
}
