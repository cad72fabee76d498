import type { Area } from '../area'
import type { Core } from '../core'
import { GithubOAuth, type GithubOAuthSettings } from './github-oauth'
import { machineName } from './machine-name'
import { githubTeamMethods, remoteHandlers } from './methods'
import type { RemoteHost } from './remote-host'

interface RemoteNeeds {
  remoteHost?: RemoteHost
  githubOAuth?: GithubOAuthSettings
  /**
   * Called when the person has granted or withdrawn the GitHub token. The account must then be linked to GitHub again.
   */
  relink?(): void
}

/** The cloud account, remote access, and the GitHub token for team rooms. */
export const remoteArea = ({ clock, emit, log }: Core, { remoteHost, githubOAuth, relink }: RemoteNeeds) => {
  const logRow = (kind: string, detail: object) => log(kind, null, detail)
  const github = new GithubOAuth({
    ...githubOAuth,
    clock,
    log: logRow,
    onChange: (linkAgain) => {
      emit({ type: 'github.changed' })
      if (linkAgain) relink?.()
    },
  })
  remoteHost?.attach(emit, logRow)
  return {
    github,
    methods: [remoteHandlers(remoteHost, machineName()), githubTeamMethods(github)],
    stop: () => github.stop(),
  } satisfies Area & { github: GithubOAuth }
}
