import type { DispatchAction, DispatchAgent } from '@pelmoria/contract'

/** The person's choice for each argument. It stays when they switch between actions. */
export interface Picks {
  host?: string
  name?: string
  app?: string
  log?: string
  count?: string
  lines?: string
}

export type OrderArgs = Partial<Record<keyof Picks, string | number>>

const pickedOrFirst = (names: string[], picked?: string) => names.find((name) => name === picked) ?? names[0]

/** The arguments of an action. Null when the agent's allow list has no name of the kind that the action needs. */
export const argsFor = (
  action: DispatchAction,
  { choices }: Pick<DispatchAgent, 'choices'>,
  picks: Picks,
): OrderArgs | null => {
  const host = pickedOrFirst(choices.hosts, picks.host)
  const name = pickedOrFirst(choices.services, picks.name)
  const app = pickedOrFirst(choices.apps, picks.app)
  switch (action) {
    case 'network.check':
      return host ? { host } : null
    case 'services.status':
      return name ? { name } : null
    case 'app.logs':
      return app ? { app, lines: Number(picks.lines ?? 50) } : null
    case 'events.recent':
      return { log: picks.log === 'Application' ? 'Application' : 'System', count: Number(picks.count ?? 10) }
    default:
      return {}
  }
}
