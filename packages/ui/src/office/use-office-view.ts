import type { EngineClient, OfficeView } from '@pelmoria/contract'
import { useEffect } from 'react'
import { useAnswer } from '../client/use-answer'
import { useFollowedState } from '../client/use-followed-state'

/** A PC that cannot be reached, or has no office, shows none. */
const ignore = () => {}

/** The latest office view. It holds one watch of the engine's while it is `on`. */
export const useOfficeView = (client: EngineClient, on = true): OfficeView | undefined => {
  // Before the question below, so that no change is missed between the two.
  useEffect(() => {
    if (!on) return
    client.call('office.watch', {}).catch(ignore)
    return () => void client.call('office.unwatch', {}).catch(ignore)
  }, [client, on])
  const [view] = useFollowedState<OfficeView | undefined>(client, on ? 'office' : null, {
    known: undefined,
    ask: () => client.call('office.view', {}),
    apply: (now, event) => (event.type === 'office.changed' ? event.view : now),
  })
  return view
}

export const hidingSupported = (status?: { team: string | null; features?: string[] }): boolean =>
  Boolean(status?.team && status.features?.includes('hidden'))

/**
 * Whether this PC's team network can hide projects from teammates. False until that is known, and asked again when the
 * office shows another `team`: the network's daemon may start long after the window.
 */
export const useHidingSupported = (client: EngineClient, team?: string | null): boolean => {
  const { answer, reload } = useAnswer(client, 'network.status', {})
  useEffect(() => {
    if (team) reload()
  }, [team, reload])
  return hidingSupported(answer)
}

/** Null stands for this PC's whole room. The control follows the next view, so after a failure it stays as it was. */
export const hideFromTeam = (client: EngineClient, projectId: string | null, hidden: boolean): void => {
  client.call('office.hide', { projectId, hidden }).catch(ignore)
}
