import {
  APPROVAL_POPUP_CHANNELS,
  type Approval,
  type CardDecision,
  DECISIONS,
  decideParams,
  type EngineEvent,
  isQuestionCard,
  type MethodParams,
  type MethodResult,
  type NoticeTarget,
  type PopupCard,
  type WaitNotice,
} from '@pelmoria/contract'
import type { PopupWindow } from '../windows/popup-window'
import { dropOldest } from './latest'
import { waitTarget } from './wait'

const CARDS_MAX = 20
const NOTICES_MAX = 5 * CARDS_MAX
/**
 * Answers within this time after another one are ignored: the second click of a double click would hit the next card.
 * So are answers right after the window has appeared: the click was meant for what was there before.
 */
const ANSWER_GAP_MS = 400
const UNTITLED = '대화'

type Answer = MethodResult<'approval.decide'>

/** What the pop-up needs from the rest of the application. */
export interface PopupDeps {
  /** Creates the window. `dismissed` is called when the person closes it with the system's controls. */
  win(dismissed: () => void): PopupWindow
  call(method: 'approval.decide', params: MethodParams<'approval.decide'>): Promise<Answer>
  projectName(projectId: string): Promise<string | null>
}

interface ApprovalPopupOptions extends PopupDeps {
  enabled(): boolean
  /** Whether the person sees the target in the main window right now. */
  looking(target: NoticeTarget): boolean
  /** Opens the target in the main window. */
  go(target: NoticeTarget): void
  now?(): number
}

export const createApprovalPopup = (options: ApprovalPopupOptions): ApprovalPopup =>
  new ApprovalPopup(options)

/** Shows pending approvals as cards in a small window above all others, while the person looks elsewhere. */
export class ApprovalPopup {
  private readonly shown = new Map<string, PopupCard & { target: NoticeTarget }>()
  private readonly notices = new Map<string, WaitNotice>()
  private readonly sending = new Set<string>()
  private hidden = false
  /** When the last answer was given or the window appeared. */
  private changedAt = Number.NEGATIVE_INFINITY
  private window: PopupWindow | undefined

  constructor(private readonly options: ApprovalPopupOptions) {}

  /** Whether this approval gets a card, and so needs no system notification. */
  getsCard(notice: WaitNotice): boolean {
    return this.needsCard(waitTarget(notice))
  }

  /** Stores an approval's notice, which the engine sends just before the approval's event. */
  waiting(notice: WaitNotice): void {
    dropOldest(this.notices.set(notice.approvalId, notice), NOTICES_MAX)
  }

  onEvent(event: EngineEvent): void {
    if (event.type === 'approval.requested') void this.addCard(event.approval)
    if (event.type === 'approval.decided') {
      this.notices.delete(event.approval.id)
      this.removeCards([event.approval.id])
    }
    // Create the window before an approval needs it. That takes time and, on systems without frameless windows,
    // takes the focus for a moment, which disturbs least right after the person has sent a message.
    const { enabled, looking } = this.options
    if (event.type === 'turn.started' && !this.hidden && enabled() && looking({ kind: 'app' }))
      this.ensureWindow()
  }

  cards(): PopupCard[] {
    return [...this.shown.values()]
  }

  async decide(id: string, decision: unknown, updatedInput?: unknown): Promise<Answer> {
    const { call } = this.options
    const card = this.shown.get(id)
    if (!card || !allows(card.approval, decision)) return { ok: false }
    if (this.sending.has(id) || this.now() - this.changedAt < ANSWER_GAP_MS) return { ok: false }
    this.changedAt = this.now()
    this.sending.add(id)
    try {
      const answer = await call('approval.decide', decideParams(id, decision, updatedInput))
      if (answer.ok) this.removeCards([id])
      return answer
    } finally {
      this.sending.delete(id)
    }
  }

  open(id: string): boolean {
    const card = this.shown.get(id)
    if (!card) return false
    this.removeCards([id])
    this.options.go(card.target)
    return true
  }

  /** Closes the pop-up. The approvals stay pending in their conversations. */
  close(): void {
    this.shown.clear()
    this.render()
  }

  /** Removes the cards that the person now sees in the main window, or all cards when the pop-up was switched off. */
  readonly recheck = (): void => {
    const unwanted = [...this.shown].filter(([, { target }]) => !this.needsCard(target))
    this.removeCards(unwanted.map(([id]) => id))
  }

  /** Hides the cards while the person presents to an audience. */
  setHidden(on: boolean): void {
    if (on === this.hidden) return
    this.hidden = on
    this.render()
  }

  fit(height: unknown): void {
    if (typeof height === 'number' && Number.isFinite(height)) this.liveWindow()?.fit(Math.round(height))
  }

  private needsCard(target: NoticeTarget): boolean {
    return this.options.enabled() && !this.options.looking(target)
  }

  private async addCard(approval: Approval): Promise<void> {
    const { id, sessionKey, status } = approval
    const notice = this.notices.get(id)
    const target = waitTarget(notice ?? { sessionKey, projectId: null })
    if (status !== 'pending' || this.shown.has(id) || !this.needsCard(target)) return
    const card = { approval, where: { project: null, title: notice?.title || UNTITLED }, target }
    dropOldest(this.shown.set(id, card), CARDS_MAX)
    this.render()

    if (!notice?.projectId) return
    const project = await this.options.projectName(notice.projectId).catch(() => null) // the title is enough
    if (!project || !this.shown.has(id)) return
    this.shown.set(id, { ...card, where: { ...card.where, project } })
    this.render()
  }

  private removeCards(ids: string[]): void {
    if (ids.filter((id) => this.shown.delete(id)).length > 0) this.render()
  }

  private render(): void {
    const cards = this.hidden ? [] : this.cards()
    const window = cards.length > 0 ? this.ensureWindow() : this.liveWindow()
    if (cards.length === 0) window?.hide()
    // Also send an empty list. Otherwise the window would open next time with the old cards.
    window?.send(APPROVAL_POPUP_CHANNELS.onCards[1], cards)
    if (cards.length > 0)
      window?.showInactive(() => {
        this.changedAt = this.now()
      })
  }

  private now(): number {
    return (this.options.now ?? Date.now)()
  }

  private liveWindow(): PopupWindow | undefined {
    return this.window?.isDestroyed() ? undefined : this.window
  }

  private ensureWindow(): PopupWindow {
    this.window = this.liveWindow() ?? this.options.win(() => this.close())
    return this.window
  }
}

/** Whether the card offers this decision. */
const allows = (approval: Approval, decision: unknown): decision is CardDecision => {
  const { tool, rule, rememberPcOnly, grantOffer, noEdit } = approval
  if (decision === 'always') return Boolean(rule || (rememberPcOnly && grantOffer))
  if (decision === 'edit') return isQuestionCard(tool) && !noEdit
  return DECISIONS.some((word) => word === decision)
}
