import type { EngineClient, GithubRepoInfo, GithubStatus, ProjectView } from '@pelmoria/contract'
import { useEffect, useState } from 'react'

type OpenPrs = GithubRepoInfo['openPrs']

/** The open pull requests of the project, asked for anew with each new status of GitHub. */
export const useOpenPrs = (client: EngineClient, project: ProjectView, status?: GithubStatus): OpenPrs => {
  const [openPrs, setOpenPrs] = useState<OpenPrs>([])
  const projectId = project.id
  const repo = project.github?.repo
  useEffect(() => {
    if (!status?.login || !repo) return
    let current = true
    client
      .call('github.repoInfo', { projectId })
      .catch(() => ({ info: null }))
      .then(({ info }) => current && setOpenPrs(info?.openPrs ?? []))
    return () => {
      current = false
    }
  }, [client, projectId, repo, status])
  return openPrs
}
