import type { SessionView } from '@pelmoria/contract'

/** So many conversations of a project stand in its list whatever they do. */
const ALWAYS_SHOWN = 5

export const busy = ({ phase, background = 0 }: SessionView) => phase !== 'idle' || background > 0

/** The person has to answer, or to look what went wrong. */
export const needsMe = ({ asking = 0, lastTurnFailed }: SessionView) => asking > 0 || lastTurnFailed

const rank = (session: SessionView) => (needsMe(session) ? 0 : busy(session) ? 1 : 2)

/** First what waits for the person, then what works, then the rest; the latest first in each. */
export const sessionOrder = (sessions: readonly SessionView[]) =>
  sessions.toSorted((a, b) => rank(a) - rank(b) || b.updatedAt - a.updatedAt)

/** What a project's list shows before the person asks for all: nothing that lives is ever hidden. */
export const shownSessions = (sessions: readonly SessionView[], currentKey?: string) =>
  sessionOrder(sessions).filter(
    (session, place) => place < ALWAYS_SHOWN || rank(session) < 2 || session.key === currentKey,
  )
