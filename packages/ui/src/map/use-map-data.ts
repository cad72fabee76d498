import type { EngineClient, ProjectView, SessionView } from '@pelmoria/contract'
import type { StateSource } from '../client/follow-state'
import { useFollowedState } from '../client/use-followed-state'
import type { SessionLists } from './lanes'

export interface MapData {
  projects: readonly ProjectView[]
  sessions: SessionLists
  loaded: boolean
}

const initialData = (client: EngineClient): MapData => ({
  projects: client.peek?.('project.list', {})?.projects ?? [],
  sessions: new Map(),
  loaded: false,
})

/** Puts a changed conversation first in its project's list; without `session` it was removed. */
const withChange = (lists: SessionLists, key: string, session?: SessionView): SessionLists =>
  new Map(
    [...lists].map(([projectId, list]) => {
      const others = list.filter((one) => one.key !== key)
      return [projectId, session?.projectId === projectId ? [session, ...others] : others]
    }),
  )

/** All projects and their conversations, kept current. What cannot be loaded stays as it was. */
export const mapData = (known: MapData): StateSource<MapData> => ({
  known,
  async ask(before, { call }) {
    const answer = await call('project.list', {}).catch(() => undefined)
    if (!answer) return { ...before, loaded: true }
    const listed = answer.projects
      .filter(({ missing }) => !missing)
      .map(async ({ id }) => {
        const list = await call('session.list', { projectId: id }).catch(() => undefined)
        return [id, list?.sessions ?? before.sessions.get(id) ?? []] as const
      })
    return { projects: answer.projects, sessions: new Map(await Promise.all(listed)), loaded: true }
  },
  apply(now, event) {
    if (event.type === 'session.removed') return { ...now, sessions: withChange(now.sessions, event.key) }
    if (event.type !== 'session.changed' || !event.session.projectId) return now
    return { ...now, sessions: withChange(now.sessions, event.session.key, event.session) }
  },
  changes: ({ type }) => type === 'project.changed',
})

export const useMapData = (client: EngineClient): MapData =>
  useFollowedState(client, 'map', mapData(initialData(client)))[0]
