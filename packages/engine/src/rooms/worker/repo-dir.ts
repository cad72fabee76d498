import { wakeDrive } from '../../core'
import { folderExists, type ProjectStore } from '../../projects'
import type { GithubRemotes } from '../../setup'

/** The folder of the first project that is a clone of this GitHub repository. */
export const repoDir = async (
  repo: string,
  projects: Pick<ProjectStore, 'list'>,
  remotes: Pick<GithubRemotes, 'lookUp'>,
): Promise<string | null> => {
  for (const { dir } of projects.list()) {
    const remote = (await wakeDrive(dir)) && folderExists(dir) ? await remotes.lookUp(dir) : null
    if (remote?.repo.toLowerCase() === repo.toLowerCase()) return dir
  }
  return null
}
