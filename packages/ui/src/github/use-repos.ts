import type { EngineClient, GithubRepo, ProjectView } from '@pelmoria/contract'
import { useEffect, useRef, useState } from 'react'

interface Options {
  client: EngineClient
  login: string
  /** The login or one of its organisations. */
  owner: string
  onImported: (project: ProjectView) => void
}

/** Lists the owner's repositories and makes projects of them, one at a time. */
export const useRepos = ({ client, login, owner, onImported }: Options) => {
  /** Undefined while they are asked for. */
  const [repos, setRepos] = useState<readonly GithubRepo[]>()
  const [importing, setImporting] = useState<string | null>(null)
  const [problem, setProblem] = useState<string | null>(null)

  useEffect(() => {
    let current = true
    const load = async () => {
      setProblem(null)
      setRepos(undefined)
      try {
        const { repos } = await client.call('github.repos', owner === login ? {} : { owner })
        if (current) setRepos(repos)
      } catch (error) {
        if (!current) return
        setRepos([])
        setProblem((error as Error).message)
      }
    }
    load()
    return () => {
      current = false
    }
  }, [client, login, owner])

  /** Who has gone on to something else finds the project in the list, and is not torn away. */
  const here = useRef(false)
  useEffect(() => {
    here.current = true
    return () => {
      here.current = false
    }
  }, [])

  const importRepo = async (repo: string) => {
    setImporting(repo)
    setProblem(null)
    try {
      const { project } = await client.call('project.cloneFromGithub', { repo })
      if (here.current) onImported(project)
    } catch (error) {
      setProblem((error as Error).message)
    }
    setImporting(null)
  }

  return { repos, importing, problem, importRepo }
}
