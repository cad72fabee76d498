import type { ApprovalStatus } from '@pelmoria/contract'
import { type FolderConsent, realPath } from '../agents'
import { isWatched } from '../approvals'
import { checkoutOf, type Settings } from '../core'
import type { Conversation } from '../sessions'
import { isOwn } from '../tool-servers'
import { type ActingSettings, actingSettings } from './acting-settings'
import { TRUST_COPY } from './texts'
import { trustedInClaude } from './trusted-in-claude'

/** An approval card must name a tool, so this question has a made-up one. */
const CARD_TOOL_NAME = 'folder-settings'

type StartingConversation = Pick<
  Conversation,
  'key' | 'cwd' | 'kind' | 'origin' | 'isThread' | 'turn' | 'confirm'
>

/** Whether the person would see an approval card now. In other conversations a rule could answer it without them. */
const isWatchedStart = ({ kind, origin, isThread, turn }: StartingConversation): boolean =>
  isOwn(kind) && isWatched(origin) && !isThread && (turn?.tag ?? null) === null

/**
 * Stores the person's consent to what a folder's settings run, such as hooks. Asks again when these settings change.
 */
export class FolderTrust {
  /** The hashes of the settings that the person has declined, each after its conversation's key. */
  private readonly declined = new Set<string>()
  /** The folder of each open approval card, by the controller that closes the card. */
  private readonly openCards = new Map<AbortController, string>()

  constructor(
    private readonly settings: Pick<Settings, 'get' | 'set'>,
    /** The configuration file of the Claude program, which contains the folders that the person trusts there. */
    private readonly claudeConfig: string,
    /** An older Claude program reads the settings of this folder in place of those of an untrusted project. */
    readonly emptyFolder: string,
  ) {}

  consentFor(conversation: StartingConversation): FolderConsent {
    return {
      mayAct: (signal) => this.mayAct(conversation, signal),
      isGiven: (at) => this.isAgreedAt(conversation.cwd, at),
      emptyFolder: this.emptyFolder,
    }
  }

  /** Whether the person has allowed everything that the folder's settings do, or they do nothing. */
  async isAgreed(folder: string): Promise<boolean> {
    const place = realPath(folder)
    const found = await actingSettings(place)
    return found === null || this.isCovered(place, found)
  }

  /**
   * Like `isAgreed`, for an agent that was started in `folder` and now works in the checkout of `at`. That checkout's
   * settings are also allowed if they equal the ones that the person allowed for `folder`.
   */
  private async isAgreedAt(folder: string, at = folder): Promise<boolean> {
    if (!(await this.isAgreed(folder))) return false
    const place = realPath(folder)
    const checkout = checkoutOf(realPath(at))
    if (checkout === undefined || checkout === checkoutOf(place)) return true
    const found = await actingSettings(checkout)
    return (
      found === null || this.isCovered(checkout, found) || this.storedConsents(place).includes(found.digest)
    )
  }

  /**
   * Whether the settings of the conversation's folder may run something when its agent starts. Asks the person if they
   * are watching.
   */
  private async mayAct(conversation: StartingConversation, signal: AbortSignal): Promise<boolean> {
    const { key, cwd } = conversation
    const canAsk = isWatchedStart(conversation) // read now, since the turn may end during the wait
    const place = realPath(cwd)
    for (;;) {
      // Read again after each answer, since the files may have changed while the card was open.
      const found = await actingSettings(place)
      if (found === null || this.isCovered(place, found)) return true
      const entry = `${key} ${found.digest}`
      if (!canAsk || signal.aborted || this.declined.has(entry)) return false
      const answer = await this.ask(conversation, place, found, signal)
      if (answer === 'approved') this.storeConsent(place, found)
      else if (answer === 'declined') this.declined.add(entry)
      else if (answer === 'interrupted') return false
    }
  }

  private isCovered(place: string, { digest }: ActingSettings): boolean {
    return this.storedConsents(place).includes(digest) || trustedInClaude(this.claudeConfig, place)
  }

  /** The hashes of all settings that the person has allowed there. Branches may have different ones. */
  private storedConsents(place: string): string[] {
    return this.settings.get(`claude.trust:${place}`)?.split(' ') ?? []
  }

  /** Stores the consent, and ends the same question in other conversations. */
  private storeConsent(place: string, { digest }: ActingSettings): void {
    this.settings.set(`claude.trust:${place}`, [...this.storedConsents(place), digest].join(' '))
    for (const [question, about] of this.openCards) if (about === place) question.abort()
  }

  private async ask(
    conversation: StartingConversation,
    place: string,
    { lines }: ActingSettings,
    signal: AbortSignal,
  ): Promise<ApprovalStatus | 'answered elsewhere'> {
    const question = new AbortController()
    this.openCards.set(question, place)
    try {
      const summary = [TRUST_COPY.ask, ...lines].join('\n')
      const closeSignal = AbortSignal.any([signal, question.signal])
      const status = await conversation.confirm(CARD_TOOL_NAME, summary, { folder: place }, closeSignal)
      return question.signal.aborted ? 'answered elsewhere' : status
    } finally {
      this.openCards.delete(question)
    }
  }
}
