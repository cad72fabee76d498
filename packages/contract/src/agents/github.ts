/** The GitHub CLI of this PC and its logins. */
export interface GithubStatus {
  installed: boolean
  /** GitHub's web address. */
  site: string
  /** The active login. */
  login: string | null
  accounts: string[]
}

export interface GithubRepo {
  /** "owner/name" */
  name: string
  private: boolean
  updatedAt: string
}

/** The GitHub remote of a folder. */
export interface GithubRemote {
  /** "owner/name" */
  repo: string
  branch: string | null
}

export interface GithubRepoInfo extends GithubRemote {
  openPrs: { number: number; title: string; url: string }[]
}
