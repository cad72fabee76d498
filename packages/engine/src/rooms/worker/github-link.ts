import { errorText } from '../../core'
import type { WorkerContext } from './worker-context'

const GITHUB_RETRY_MS = 30 * 60_000
const GITHUB_RELINK_MS = 360 * 60_000

export interface GithubTokens {
  /** The token that the person granted for team rooms. */
  githubAppToken(): Promise<string | null>
  githubAppTokenRejected(): void
  /** The token of the person's login in the GitHub program. */
  githubToken(): Promise<string | null>
}

/** Tells the cloud the person's GitHub account, which gives them access to the project rooms of their organisations. */
export class GithubLinker {
  /**
   * When the next attempt may start. Each attempt creates its own object, so that an older attempt that ends late
   * changes nothing.
   */
  private pause: { userId: string; until: number } | null = null

  constructor(
    private readonly context: WorkerContext,
    private readonly tokens: GithubTokens,
  ) {}

  clearWait(): void {
    this.pause = null
  }

  async linkIfDue(userId: string): Promise<void> {
    const { clock } = this.context
    if (this.pause?.userId === userId && clock.now() < this.pause.until) return
    const pause = { userId, until: clock.now() + GITHUB_RETRY_MS }
    this.pause = pause

    let result = await this.link('app', this.tokens.githubAppToken())
    if (result === 'invalid') this.tokens.githubAppTokenRejected()
    if (result === 'invalid' || result === 'none') result = await this.link('gh', this.tokens.githubToken())
    if (result === 'linked') pause.until = clock.now() + GITHUB_RELINK_MS
  }

  private async link(via: 'app' | 'gh', source: Promise<string | null>) {
    const { server, wait, log, emit, logFailure } = this.context
    const token = await wait(source.catch(() => null)) // A token that cannot be read counts as missing.
    if (!token) return 'none'
    try {
      const { login, orgs } = await wait(server.linkGithub(token))
      log('room.github.linked', { via, login, orgs: orgs.length })
      emit({ type: 'rooms.changed', roomId: null, what: 'rooms' })
      return 'linked'
    } catch (error) {
      logFailure('room.github.link-failed', error, { via })
      return errorText(error).includes('github_token_invalid') ? 'invalid' : 'failed'
    }
  }
}
