/*
 * Maps the GitHub requests to calls of `gh` and wraps their results. After a login or a switch,
 * the handlers write to the log, emit `github.changed` and have the account linked again, while a
 * clone ends with the new folder being added as a project.
 */
import type { GithubMethods, ProjectView } from '@pelmoria/contract'
import type { Emit, Handlers, Log } from '../../core'
import type { ProjectStore } from '../../projects'
import { cloneProject } from './clone-project'
import type { GhApi } from './gh'

interface GithubMethodDeps {
  gh: GhApi
  /**
   * Requests carry a project id, and the folder is looked up here.
   */
  projects: Pick<ProjectStore, 'find'>
  addProject(dir: string): Promise<ProjectView>
  /** Cloned projects go here. */
  projectsFolder: string
  /** Called when another login may be in use, since team rooms must then link the account to GitHub again. */
  relink(): void
  emit: Emit
  log: Log
}

export const githubMethods = ({
  gh,
  projects,
  addProject,
  projectsFolder,
  relink,
  emit,
  log,
}: GithubMethodDeps): Handlers<GithubMethods> => ({
  'github.status': () => gh.status(),
  'github.login': () =>
    gh.login((ok) => {
      // A failed sign-in is logged and announced too, but only a successful one calls `relink`.
      log('github.login', null, { ok })
      emit({ type: 'github.changed' })
      if (ok) relink()
    }),
  'github.switch': async ({ login }) => {
    // Throws if `gh` refuses, so a failed switch is neither logged nor announced.
    await gh.switch(login)
    log('github.switch', null, { login })
    emit({ type: 'github.changed' })
    relink()
    return { ok: true }
  },
  'github.repos': async ({ owner }) => ({ repos: await gh.repos(owner) }),
  'github.owners': async () => ({ owners: await gh.owners() }),
  'github.repoInfo': async ({ projectId }) => ({ info: await gh.repoInfo(projects.find(projectId).dir) }),
  'project.cloneFromGithub': async ({ repo }) => {
    const folder = await cloneProject(gh, repo, projectsFolder)
    log('project.clone', null, { repo })
    return { project: await addProject(folder) }
  },
})
