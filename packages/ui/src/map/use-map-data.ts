import type { EngineClient, ProjectView, SessionView } from '@pelmoria/contract'
import { useEffect, useEffectEvent, useState } from 'react'
import type { SessionLists } from './lanes'

export interface MapData {
  projects: readonly ProjectView[]
  sessions: SessionLists
  loaded: boolean
}

const beforeLoading = (client: EngineClient): MapData => ({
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

/**
 * Shows all projects and their conversations, now and after every change, until the function that it gives is called. It
 * goes on from `before`, which is what is shown already.
 */
export const followMapData = (client: EngineClient, before: MapData, show: (data: MapData) => void) => {
  let data = before
  /** What changed since the latest load began; its answers may be older than that. */
  let heard: Map<string, SessionView | undefined> | undefined

  const update = (changed: Partial<MapData>) => {
    data = { ...data, ...changed }
    show(data)
  }

  const load = async () => {
    const changes: typeof heard = new Map()
    heard = changes
    // What cannot be read stays as it was.
    const answer = await client.call('project.list', {}).catch(() => undefined)
    const present = answer?.projects.filter(({ missing }) => !missing) ?? []
    const lists = await Promise.all(
      present.map(({ id }) => client.call('session.list', { projectId: id }).catch(() => undefined)),
    )
    if (heard !== changes) return
    heard = undefined
    if (!answer) return update({ loaded: true })
    let sessions: SessionLists = new Map(
      present.map(({ id }, index) => [id, lists[index]?.sessions ?? data.sessions.get(id) ?? []]),
    )
    for (const [key, session] of changes) sessions = withChange(sessions, key, session)
    update({ projects: answer.projects, sessions, loaded: true })
  }

  const hear = (key: string, session?: SessionView) => {
    heard?.set(key, session)
    update({ sessions: withChange(data.sessions, key, session) })
  }

  const unsubscribe = client.onEvent((event) => {
    if (event.type === 'project.changed') load()
    if (event.type === 'session.changed' && event.session.projectId) hear(event.session.key, event.session)
    if (event.type === 'session.removed') hear(event.key)
  })
  load()
  return () => {
    heard = undefined
    unsubscribe()
  }
}

export const useMapData = (client: EngineClient) => {
  const [data, setData] = useState(() => beforeLoading(client))
  const shown = useEffectEvent(() => data)
  // After a lost line the screen keeps what it shows until the other PC has answered.
  useEffect(() => followMapData(client, shown(), setData), [client])
  return data
}
