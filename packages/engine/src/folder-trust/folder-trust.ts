import type { ApprovalStatus } from '@pelmoria/contract'
import { type FolderConsent, realPath } from '../agents'
import { isWatched } from '../approvals'
import { checkoutOf, type Settings } from '../core'
import type { Conversation } from '../sessions'
import { isOwn } from '../tool-servers'
import { type ActingSettings, actingSettings } from './acting-settings'
import { TRUST_COPY } from './texts'
import { trustedInClaude } from './trusted-in-claude'

/** The card is no tool's, but every card names one. */
const CARD = 'folder-settings'

type Starting = Pick<Conversation, 'key' | 'cwd' | 'kind' | 'origin' | 'isThread' | 'turn' | 'confirm'>

/** The person sees the card, and no other rule answers it for them. */
const isWatchedStart = ({ kind, origin, isThread, turn }: Starting): boolean =>
  isOwn(kind) && isWatched(origin) && !isThread && (turn?.tag ?? null) === null

/** Knows in which folders the person lets the settings act by themselves, and asks them once for each state of these. */
export class FolderTrust {
  /** What the person has declined, by conversation. */
  private readonly declined = new Map<string, string>()
  /** Ends the question of each conversation that waits for an answer about the folder. */
  private readonly waiting = new Map<AbortController, string>()

  constructor(
    private readonly settings: Pick<Settings, 'get' | 'set'>,
    /** Where the Claude program keeps what the person has told it. */
    private readonly claudeConfig: string,
    readonly emptyFolder: string,
  ) {}

  /** For an agent of the conversation. */
  consentFor(conversation: Starting): FolderConsent {
    return {
      mayAct: (signal) => this.mayAct(conversation, signal),
      isGiven: (at) => this.isAgreedAt(conversation.cwd, at),
      emptyFolder: this.emptyFolder,
    }
  }

  /** Whether the folder's settings do nothing that the person has not agreed to. */
  async isAgreed(folder: string): Promise<boolean> {
    const place = realPath(folder)
    const found = await actingSettings(place)
    return found === null || this.covers(place, found)
  }

  /** The same for an agent of that folder which works in another checkout now, whose settings may say the same. */
  private async isAgreedAt(folder: string, at = folder): Promise<boolean> {
    if (!(await this.isAgreed(folder))) return false
    const place = realPath(folder)
    const checkout = checkoutOf(realPath(at))
    if (checkout === undefined || checkout === checkoutOf(place)) return true
    const found = await actingSettings(checkout)
    return found === null || this.covers(checkout, found) || this.agreed(place) === found.digest
  }

  /** The same for an agent that is about to start; asks the person if they are there. */
  private async mayAct(conversation: Starting, signal: AbortSignal): Promise<boolean> {
    const { key, cwd } = conversation
    const asks = isWatchedStart(conversation) // read before the turn can end
    const place = realPath(cwd)
    for (;;) {
      // Again after each answer, since the files may have changed while the card was there.
      const found = await actingSettings(place)
      if (found === null || this.covers(place, found)) return true
      if (!asks || signal.aborted || this.declined.get(key) === found.digest) return false
      const answer = await this.ask(conversation, place, found, signal)
      if (answer === 'approved') this.agree(place, found)
      else if (answer === 'declined') this.declined.set(key, found.digest)
      else if (answer === 'interrupted') return false
    }
  }

  private covers(place: string, { digest }: ActingSettings): boolean {
    return this.agreed(place) === digest || trustedInClaude(this.claudeConfig, place)
  }

  private agreed(place: string): string | undefined {
    return this.settings.get(`claude.trust:${place}`)
  }

  /** Other conversations may ask the same, and need no answer of their own any more. */
  private agree(place: string, { digest }: ActingSettings): void {
    this.settings.set(`claude.trust:${place}`, digest)
    for (const [question, about] of this.waiting) if (about === place) question.abort()
  }

  private async ask(
    conversation: Starting,
    place: string,
    { lines }: ActingSettings,
    signal: AbortSignal,
  ): Promise<ApprovalStatus | 'answered elsewhere'> {
    const question = new AbortController()
    this.waiting.set(question, place)
    try {
      const summary = [TRUST_COPY.ask, ...lines].join('\n')
      const ends = AbortSignal.any([signal, question.signal])
      const status = await conversation.confirm(CARD, summary, { folder: place }, ends)
      return question.signal.aborted ? 'answered elsewhere' : status
    } finally {
      this.waiting.delete(question)
    }
  }
}
