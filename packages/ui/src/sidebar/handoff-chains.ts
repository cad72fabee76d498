import type { SessionView } from '@pelmoria/contract'

/** The conversation of the list that took over from this one. */
const nextOf = ({ key, handoff }: SessionView, known: ReadonlyMap<string, SessionView>) =>
  handoff?.state === 'done' && handoff.to && handoff.to !== key ? known.get(handoff.to) : undefined

/**
 * Puts conversations below the one that carries them on, the nearest first. The others stay at the top as they are
 * listed, and so do those that carry each other on in a circle.
 */
export const splitHandoffs = (
  sessions: readonly SessionView[],
): { top: SessionView[]; earlier: Map<string, SessionView[]> } => {
  const known = new Map(sessions.map((session) => [session.key, session]))
  const chainOf = (session: SessionView): SessionView[] => {
    const chain = [session]
    for (let next = nextOf(session, known); next && !chain.includes(next); next = nextOf(next, known)) {
      chain.push(next)
    }
    return chain
  }
  const chains = new Map(sessions.map((session) => [session, chainOf(session)]))
  const headOf = (session: SessionView) => chains.get(session)?.at(-1) ?? session
  const isTop = (session: SessionView) => {
    const head = headOf(session)
    return head === session || headOf(head) !== head
  }
  const distance = (session: SessionView) => chains.get(session)?.length ?? 0

  const earlier = new Map<string, SessionView[]>()
  for (const session of sessions.toSorted((a, b) => distance(a) - distance(b))) {
    if (isTop(session)) continue
    const { key } = headOf(session)
    earlier.set(key, [...(earlier.get(key) ?? []), session])
  }
  return { top: sessions.filter(isTop), earlier }
}
