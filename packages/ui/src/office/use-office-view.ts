import type { EngineClient, OfficeView } from '@pelmoria/contract'
import { useEffect } from 'react'
import { useAnswer } from '../client/use-answer'
import { useFollowedState } from '../client/use-followed-state'

/** A PC that cannot be reached or has no office simply shows no office. */
const ignore = () => {}

/** The latest office view. While `on`, it asks the engine to send changes. */
export const useOfficeView = (client: EngineClient, on = true): OfficeView | undefined => {
  // Start watching before the view is requested below, so that no change between the two is missed.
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
 * Whether this PC's team network can hide projects from teammates; false until that is known. Asks again when the
 * office reports another `team`, since the network's daemon may start long after the window.
 */
export const useHidingSupported = (client: EngineClient, team?: string | null): boolean => {
  const { answer, reload } = useAnswer(client, 'network.status', {})
  useEffect(() => {
    if (team) reload()
  }, [team, reload])
  return hidingSupported(answer)
}

/**
 * A `projectId` of null stands for this PC's whole room. The switch shows what the next office view says, so after a
 * failure it stays unchanged.
 */
export const hideFromTeam = (client: EngineClient, projectId: string | null, hidden: boolean): void => {
  client.call('office.hide', { projectId, hidden }).catch(ignore)
}
