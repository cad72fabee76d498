import type { ProjectView } from '../projects/project'
import type { AccountView } from './account'
import type { GithubRepo, GithubRepoInfo, GithubStatus } from './github'
import type { HarnessStatus, LessonEntry, Outcome } from './harness'
import type { ProviderId, ProviderState } from './provider'
import type { SetupStatus, SetupTool } from './setup'

/** The person's additional accounts for the Claude program. */
export interface AccountMethods {
  /** `auto`: conversations switch accounts by themselves when theirs reaches a limit. */
  'accounts.list': (p: object) => { accounts: AccountView[]; auto: boolean }
  'accounts.add': (p: object) => { account: AccountView }
  'accounts.remove': (p: { id: string }) => { ok: true }
  'accounts.setAuto': (p: { auto: boolean }) => { ok: true }
}

export interface ProviderMethods {
  'providers.status': (p: { refresh?: boolean }) => { providers: ProviderState[] }
  'providers.login': (p: { provider: ProviderId; key?: string }) => {
    ok: boolean
    message: string
    /** The person must enter a key first. */
    needKey?: true
  }
  'providers.logout': (p: { provider: ProviderId }) => { ok: boolean; message: string }
}

export interface HarnessMethods {
  'harness.status': (p: object) => HarnessStatus
  'harness.setEnabled': (p: { enabled: boolean }) => { ok: true }
  'harness.setExperience': (p: { enabled: boolean }) => { ok: true }
  /** Installs the program that builds the projects' knowledge graphs. */
  'harness.install': (p: object) => Outcome
  /** Installs the plug-in into the Claude program that the person uses in a terminal. */
  'harness.installTerminal': (p: object) => Outcome
  'harness.setGeminiKey': (p: { key: string }) => Outcome
  'harness.clearGeminiKey': (p: object) => Outcome
  /** Returns at once; the graph is built in the background. */
  'harness.buildGraph': (p: { projectId: string }) => { ok: true }
  /** The project's open lessons, newest first. */
  'harness.lessons': (p: { projectId: string }) => { lessons: LessonEntry[] }
  /** Marks a lesson as dropped; its file stays. `ok` is false when the lesson was not open. */
  'harness.dropLesson': (p: { projectId: string; name: string }) => { ok: boolean }
}

export interface SetupMethods {
  'setup.status': (p: object) => SetupStatus
  'setup.install': (p: { tool: SetupTool }) => Outcome
}

export interface GithubMethods {
  'github.status': (p: object) => GithubStatus
  /** Returns the code that the person enters on GitHub's page. "github.changed" follows once they have. */
  'github.login': (p: object) => { code: string; url: string }
  'github.switch': (p: { login: string }) => { ok: true }
  /** Without `owner`, the login's own repositories. */
  'github.repos': (p: { owner?: string }) => { repos: GithubRepo[] }
  'github.owners': (p: object) => { owners: string[] }
  /** Null when the project's folder is missing or has no GitHub remote. */
  'github.repoInfo': (p: { projectId: string }) => { info: GithubRepoInfo | null }
  'project.cloneFromGithub': (p: { repo: string }) => { project: ProjectView }
}

export interface AgentEvents {
  'account.limited': { accountId: string; until: number }
  /**
   * A conversation continues with another account, for example because the first one has reached its limit. "" is the
   * person's own login. `ladder` tells how it continues: 1 in the same agent session, 2 in a copy of it, 3 in a new
   * session.
   */
  'account.switched': { sessionKey: string; from: string; to: string; ladder: number }
  'github.changed': object
  'harness.changed': object
}
