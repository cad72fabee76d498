import type { GithubRepo, GithubRepoInfo, GithubStatus } from '../agents/github'
import type { ProjectView } from '../projects/project'

export interface GithubMethods {
  'github.status': (p: object) => GithubStatus
  /** Answers with the code that the person enters on GitHub's page; "github.changed" tells when they have. */
  'github.login': (p: object) => { code: string; url: string }
  'github.switch': (p: { login: string }) => { ok: true }
  /** Without an owner, the repositories of the login itself. */
  'github.repos': (p: { owner?: string }) => { repos: GithubRepo[] }
  'github.owners': (p: object) => { owners: string[] }
  /** Null when the project's folder is gone or comes from elsewhere. */
  'github.repoInfo': (p: { projectId: string }) => { info: GithubRepoInfo | null }
  'project.cloneFromGithub': (p: { repo: string }) => { project: ProjectView }
}
