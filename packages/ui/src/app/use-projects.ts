import type { EngineClient, ProjectView } from '@pelmoria/contract'
import { useEffect, useState } from 'react'

export interface Projects {
  /** In the engine's order; undefined until the first answer. */
  projects?: ProjectView[]
  /** Why the latest question for them failed. */
  problem?: string
}

/** The person's projects, kept current. */
export const useProjects = (client: EngineClient): Projects => {
  const [state, setState] = useState<Projects>({})

  useEffect(() => {
    let asked = 0
    let shown = 0
    const load = async () => {
      const number = ++asked
      const answer = await client
        .call('project.list', {})
        .catch((error: Error) => ({ problem: error.message }))
      if (number < shown) return
      shown = number
      setState((now) => ({ projects: now.projects, ...answer }))
    }
    load()
    return client.onEvent((event) => {
      if (event.type === 'project.changed') load()
    })
  }, [client])

  return state
}
