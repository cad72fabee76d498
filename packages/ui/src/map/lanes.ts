import {
  isArchived,
  isBusy,
  needsMe,
  type ProjectView,
  type SessionView,
  sessionOrder,
  splitHandoffs,
} from '@pelmoria/contract'
import { DAY_MS, dayStart } from './days'
import { MAP } from './texts'

const RANK = { asking: 0, working: 1, idle: 2, cold: 3 } as const
export type SessionState = keyof typeof RANK

export const COLD_DAYS = 7

/** Conversations by the id of their project. */
export type SessionLists = ReadonlyMap<string, readonly SessionView[]>

/** A project with its conversations, the most pressing first. */
export interface Lane {
  project: ProjectView
  sessions: SessionView[]
  /** The state of the project's most pressing conversation. */
  state: SessionState
  touched?: number
}

export const titleOf = ({ title }: SessionView) => title.trim() || MAP.untitled

export const sessionState = (session: SessionView, now: number): SessionState => {
  if (needsMe(session)) return 'asking'
  if (isBusy(session)) return 'working'
  return now - session.updatedAt > COLD_DAYS * DAY_MS ? 'cold' : 'idle'
}

export const isLive = (state: SessionState) => state === 'asking' || state === 'working'

/** Leaves out quiet conversations that are continued in a later one. */
const withoutFolded = (sessions: readonly SessionView[]) => {
  const { earlier } = splitHandoffs(sessions.filter((session) => !isArchived(session)))
  const folded = new Set([...earlier.values()].flat())
  return sessions.filter((session) => !folded.has(session) || needsMe(session) || isBusy(session))
}

const laneOf = (project: ProjectView, all: readonly SessionView[], now: number): Lane => {
  const sessions = sessionOrder(withoutFolded(all))
  const [state = 'cold'] = sessions
    .map((session) => sessionState(session, now))
    .sort((a, b) => RANK[a] - RANK[b])
  const lastActivity =
    sessions.length > 0 ? Math.max(...sessions.map(({ updatedAt }) => updatedAt)) : undefined
  return { project, sessions, state, touched: lastActivity }
}

/** One lane for each project whose folder exists, the most pressing first. */
export const lanes = (projects: readonly ProjectView[], sessions: SessionLists, now: number): Lane[] =>
  projects
    .filter(({ missing }) => !missing)
    .map((project) => laneOf(project, sessions.get(project.id) ?? [], now))
    .sort((a, b) => RANK[a.state] - RANK[b.state] || (b.touched ?? 0) - (a.touched ?? 0))

export const filterSessions = (all: readonly Lane[], keep: (session: SessionView) => boolean): Lane[] =>
  all
    .map((lane) => ({ ...lane, sessions: lane.sessions.filter(keep) }))
    .filter(({ sessions }) => sessions.length > 0)

/** What the radar draws: the conversations of today and yesterday, and those at work. */
export const recentLanes = (all: readonly Lane[], now: number) =>
  filterSessions(
    all,
    (session) =>
      !isArchived(session) &&
      (session.updatedAt >= dayStart(now, 1) || sessionState(session, now) === 'working'),
  )
