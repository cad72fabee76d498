import type { EngineClient, GithubRepo, ProjectView } from '@pelmoria/contract'
import { useState } from 'react'
import { useAnswer } from '../client/use-answer'
import { useMounted } from '../client/use-mounted'

interface Options {
  client: EngineClient
  login: string
  /** The signed-in account or one of its organisations. */
  owner: string
  onImported: (project: ProjectView) => void
}

/** Lists the owner's repositories and imports them as projects, one at a time. */
export const useRepos = ({ client, login, owner, onImported }: Options) => {
  const { answer, problem, reload } = useAnswer(client, 'github.repos', owner === login ? {} : { owner })
  const repos: readonly GithubRepo[] | undefined = answer?.repos
  const [importing, setImporting] = useState<string | null>(null)
  const [refused, setRefused] = useState<{ owner: string; why: string }>()

  /** False once the person has left. The new project then only appears in the list and is not opened. */
  const isMounted = useMounted()

  const importRepo = async (repo: string) => {
    setImporting(repo)
    setRefused(undefined)
    try {
      const { project } = await client.call('project.cloneFromGithub', { repo })
      if (isMounted.current) onImported(project)
    } catch (error) {
      setRefused({ owner, why: (error as Error).message })
    }
    setImporting(null)
  }

  return { repos, problem, reload, importing, refusal: refused?.owner === owner && refused.why, importRepo }
}
