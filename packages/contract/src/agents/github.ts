/** The GitHub program of this PC and its logins. */
export interface GithubStatus {
  installed: boolean
  /** Address of GitHub itself. */
  site: string
  /** The active one. */
  login: string | null
  accounts: string[]
}

export interface GithubRepo {
  /** "owner/name" */
  name: string
  private: boolean
  updatedAt: string
}

/** Where a folder comes from. */
export interface GithubRemote {
  /** "owner/name" */
  repo: string
  branch: string | null
}

export interface GithubRepoInfo extends GithubRemote {
  openPrs: { number: number; title: string; url: string }[]
}
