import { fields, type GithubRemote, isRecord } from '@pelmoria/contract'
import type { Settings } from '../../core'
import type { MainPc } from '../../remote'

interface Memo {
  main: MainPc | null
  /** The GitHub repository of each project folder; null for a folder without one. */
  repos: Record<string, unknown>
}

const KEY = 'pm.main'

/** Remembers whether a project's manager runs on the main PC, for when the cloud or GitHub cannot be reached. */
export class MainPcMemo {
  private memo: Memo

  constructor(
    private readonly settings: Settings,
    /** Null while signed out, or before the cloud has answered. */
    private readonly live: () => MainPc | null,
  ) {
    this.memo = readMemo(settings.getJson(KEY))
  }

  /**
   * Whether the main PC runs the manager of this folder's project, so that this PC must not. `remote` is undefined until
   * the folder's GitHub remote was looked up.
   */
  elsewhere(folder: string, remote?: Pick<GithubRemote, 'repo'> | null): boolean {
    const live = this.live()
    const main = live ? { isMain: live.isMain, mainProjects: [...live.mainProjects] } : this.memo.main
    const repos = { ...this.memo.repos, ...(remote !== undefined && { [folder]: remote?.repo ?? null }) }
    const json = JSON.stringify({ main, repos })
    if (json !== JSON.stringify(this.memo)) {
      this.memo = { main, repos }
      this.settings.set(KEY, json)
    }
    const repo = repos[folder]
    return (
      main?.isMain === false && typeof repo === 'string' && main.mainProjects.includes(repo.toLowerCase())
    )
  }

  forget(): void {
    this.memo = { main: null, repos: {} }
    this.settings.delete(KEY)
  }
}

const readMemo = (stored: unknown): Memo => {
  const { main, repos } = fields(stored)
  const { isMain, mainProjects } = fields(main)
  const known = typeof isMain === 'boolean' && Array.isArray(mainProjects)
  return {
    main: known ? { isMain, mainProjects: mainProjects.filter((repo) => typeof repo === 'string') } : null,
    repos: isRecord(repos) ? repos : {},
  }
}
