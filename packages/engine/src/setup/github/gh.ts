import { existsSync } from 'node:fs'
import path from 'node:path'
import {
  type GithubRemote,
  type GithubRepo,
  type GithubRepoInfo,
  type GithubStatus,
  isRecord,
  parseJson,
} from '@pelmoria/contract'
import { checkoutOf, fileVersion, gitFolders } from '../../core'
import type { Programs } from '../../harness'
import type { RunResult } from '../../process'
import { parseAuthStatus } from './auth-status'
import { ghEnvironment } from './gh-environment'
import { githubSlug, isOwner, isRepo } from './names'
import { defaultBranch, PR_FIELDS, prSignals, RUN_FIELDS, runSignal } from './pm-signals'
import { signIn } from './sign-in'
import { GH_COPY } from './texts'

interface GhDeps {
  programs: Programs
  /** Address of GitHub. */
  site: string
  openUrl(url: string): unknown
}

/** The public members of `Gh`, which a stand-in can implement. */
export type GhApi = Pick<Gh, keyof Gh>

/** Accesses GitHub through the `gh` program on this PC, with the person's logins. */
export class Gh {
  private readonly host: string
  /** The cached GitHub repository of each folder, valid while git's files there stay unchanged. */
  private readonly remotes = new Map<string, { version: string; remote: GithubRemote | null }>()

  constructor(private readonly deps: GhDeps) {
    this.host = new URL(deps.site).host
  }

  async status(): Promise<GithubStatus> {
    const { code, stdout, stderr } = await this.run('auth', 'status', '--hostname', this.host)
    const { site } = this.deps
    if (code === null) return { installed: false, site, login: null, accounts: [] }
    return { installed: true, site, ...parseAuthStatus(`${stdout}\n${stderr}`) }
  }

  /** Returns the code that the person enters on GitHub's page. `done` is called at the end of the sign-in. */
  login(done: (ok: boolean) => void): Promise<{ code: string; url: string }> {
    const { site, openUrl, programs } = this.deps
    const page = `${site}/login/device`
    return signIn({ host: this.host, page, openUrl, signal: programs.stopped }, async (ok) => {
      if (ok) await this.setUpGitLogin().catch(() => {}) // This fails only when the engine has stopped.
      if (!programs.stopped.aborted) done(ok)
    })
  }

  /**
   * Lets git use the GitHub login if it has no credential helper. Otherwise git could not access private repositories
   * over https.
   */
  private async setUpGitLogin(): Promise<void> {
    // On other systems git has a credential helper by default.
    if (process.platform !== 'linux') return
    const { site, programs } = this.deps
    const helper = await programs.run('git', ['config', '--get-urlmatch', 'credential.helper', site])
    if (helper.code === 1) await this.run('auth', 'setup-git', '--hostname', this.host)
  }

  async switch(login: string): Promise<void> {
    const result = await this.run('auth', 'switch', '--hostname', this.host, '--user', login)
    if (result.code !== 0) throw new Error(result.stderr.trim() || 'gh auth switch failed')
  }

  async token(): Promise<string | null> {
    const { code, stdout } = await this.run('auth', 'token', '--hostname', this.host)
    return (code === 0 && stdout.trim()) || null
  }

  /** The login and its organisations. */
  async owners(): Promise<string[]> {
    const { login } = await this.status()
    const { code, stdout } = await this.run('api', 'user/orgs', '--paginate', '--jq', '.[].login')
    const organisations = code === 0 ? stdout.split('\n').map((line) => line.trim()) : []
    return [login ?? '', ...organisations].filter(Boolean)
  }

  async repos(owner?: string): Promise<GithubRepo[]> {
    if (owner !== undefined && !isOwner(owner)) throw new Error(GH_COPY.noAccess(null))
    const result = await this.run(
      ...['repo', 'list', ...(owner ? [owner] : [])],
      ...['--json', 'nameWithOwner,isPrivate,updatedAt', '--limit', '200'],
    )
    if (result.code !== 0) {
      const restricted = /OAuth App access restrictions|SAML|organization has enabled/i.test(result.stderr)
      if (owner && restricted) throw new Error(GH_COPY.orgRestricted(owner))
      throw new Error(result.stderr.trim() || 'gh repo list failed')
    }
    const repos = JSON.parse(result.stdout) as {
      nameWithOwner: string
      isPrivate: boolean
      updatedAt: string
    }[]
    return repos.map(({ nameWithOwner, isPrivate, updatedAt }) => ({
      name: nameWithOwner,
      private: isPrivate,
      updatedAt,
    }))
  }

  async clone(repo: string, dest: string): Promise<void> {
    if (!isRepo(repo)) throw new Error(GH_COPY.noAccess(null))
    const { code, stderr } = await this.run('repo', 'clone', repo, dest)
    if (code === 0) return
    // Git deletes a failed clone. If the folder exists, the error has another cause, such as a missing git-lfs.
    if (!existsSync(dest) && /not found|could not resolve (?!host)|404/i.test(stderr)) {
      throw new Error(GH_COPY.noAccess((await this.status()).login))
    }
    throw new Error(stderr.trim() || 'gh repo clone failed')
  }

  /** The GitHub repository of a folder, or null. */
  async remote(folder: string): Promise<GithubRemote | null> {
    // Do not run git outside a checkout: on a Mac without git, each call would open the system's installer.
    const checkout = checkoutOf(folder)
    if (checkout === undefined) return null
    const version = originVersion(checkout)
    const known = this.remotes.get(folder)
    if (known?.version === version) return known.remote
    const git = (...args: string[]) => this.deps.programs.run('git', ['-C', folder, ...args])
    const origin = await git('remote', 'get-url', 'origin')
    const repo = origin.code === 0 ? githubSlug(origin.stdout, this.host) : null
    const branch = repo === null ? null : await git('branch', '--show-current')
    const remote =
      repo === null ? null : { repo, branch: (branch?.code === 0 && branch.stdout.trim()) || null }
    // Exit code 2 means that there is no origin. Other errors may be temporary, so they are not cached.
    if (origin.code === 0 || origin.code === 2) this.remotes.set(folder, { version, remote })
    return remote
  }

  async repoInfo(folder: string): Promise<GithubRepoInfo | null> {
    const remote = await this.remote(folder)
    if (!remote) return null
    const list = await this.run(
      ...['pr', 'list', '--repo', remote.repo, '--json', 'number,title,url', '--limit', '20'],
    )
    return { ...remote, openPrs: (readJson(list) ?? []) as GithubRepoInfo['openPrs'] }
  }

  /**
   * What needs the project manager's attention: a key for each fact. Null when GitHub cannot be read, or the folder has
   * no repository there.
   */
  async pmSignals(folder: string): Promise<string[] | null> {
    const remote = await this.remote(folder)
    if (!remote) return null
    const { login } = await this.status()
    const query = async (command: string[], fields: string, ...filter: string[]) =>
      readJson(await this.run(...command, ...filter, '--json', fields))
    const flags = ['--repo', remote.repo]
    const pullRequests = await query(['pr', 'list', ...flags], PR_FIELDS, '--state', 'open', '--limit', '100')
    if (!Array.isArray(pullRequests)) return null
    const repo = await query(['repo', 'view', remote.repo], 'defaultBranchRef')
    if (!isRecord(repo)) return null
    const signals = prSignals(pullRequests, login)
    const branch = defaultBranch(repo)
    if (branch === null) return signals
    const runs = await query(['run', 'list', ...flags], RUN_FIELDS, '--branch', branch, '--limit', '1')
    return [...signals, ...runSignal(runs, branch)]
  }

  private run(...args: string[]): Promise<RunResult> {
    return this.deps.programs.run('gh', args, { env: ghEnvironment() })
  }
}

/** Changes when the origin's address or the branch of a checkout changes. */
const originVersion = (checkout: string): string => {
  const { own, shared } = gitFolders(checkout)
  const files = [path.join(shared, 'config'), path.join(own, 'HEAD'), path.join(own, 'reftable/tables.list')]
  return files.map(fileVersion).join()
}

/** The JSON output of a successful run, or null. */
const readJson = ({ code, stdout }: RunResult): unknown => (code === 0 ? (parseJson(stdout) ?? null) : null)
