import { addToGroup } from '../../common'
import type { ListedSession } from './listed-session'

/** The conversation in the list that continued this one. */
const nextOf = <Session extends ListedSession>(
  { key, handoff }: Session,
  known: ReadonlyMap<string, Session>,
) => (handoff?.state === 'done' && handoff.to && handoff.to !== key ? known.get(handoff.to) : undefined)

/**
 * Groups earlier conversations below the one that continues them, the nearest first. All others stay at the top in
 * their order, also those that continue each other in a circle.
 */
export const splitHandoffs = <Session extends ListedSession>(
  sessions: readonly Session[],
): { top: Session[]; earlier: Map<string, Session[]> } => {
  const known = new Map(sessions.map((session) => [session.key, session]))
  /** The conversation itself, then those that continued it. */
  const chainOf = (session: Session): Session[] => {
    const chain = [session]
    for (let next = nextOf(session, known); next && !chain.includes(next); next = nextOf(next, known)) {
      chain.push(next)
    }
    return chain
  }
  const chains = new Map(sessions.map((session) => [session, chainOf(session)]))
  const latestOf = (session: Session) => chains.get(session)?.at(-1) ?? session
  const staysAtTop = (session: Session) => {
    const latest = latestOf(session)
    // If even the latest conversation has a next one, the chain runs in a circle.
    const isCircle = nextOf(latest, known) !== undefined
    return latest === session || isCircle
  }
  const chainLength = (session: Session) => chains.get(session)?.length ?? 0

  const earlier = new Map<string, Session[]>()
  for (const session of sessions.toSorted((a, b) => chainLength(a) - chainLength(b))) {
    if (staysAtTop(session)) continue
    const { key } = latestOf(session)
    addToGroup(earlier, key, session)
  }
  return { top: sessions.filter(staysAtTop), earlier }
}
