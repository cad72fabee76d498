/*
 * Carries a manager's question to the owner and the answer back. `ask` stores an approval card
 * with a row in the inbox store and returns at once; when the card is decided, `decided` closes
 * the row and wakes the manager, who collects the answer with `inbox`. Card and row are joined by
 * the approval id, and the remaining methods keep the two in step when a question is set aside,
 * withdrawn or decided across a restart.
 */
import { type Approval, fields, PM_ASK_TOOL } from '@pelmoria/contract'
import type { ApprovalStore } from '../../approvals'
import { type Core, cut } from '../../core'
import type { ProjectStore } from '../../projects'
import type { SessionManager } from '../../sessions'
import { type ToolResult, toolError, toolTexts } from '../../tool-servers'
import { shortId } from '../thread-store'
import { ASIDE_KIND, type Ask, type PmInbox } from './pm-inbox'
import type { PmSeats } from './pm-seats'
import { PM_COPY } from './texts'

/**
 * Questions and options over their length are refused, whereas a long answer is cut, since the
 * owner has already given it.
 */
export const ASK_LIMITS = { question: 500, option: 80, fewestOptions: 2, mostOptions: 4, answer: 2000 }

export interface QuestionDeps extends Pick<Core, 'writes' | 'emit' | 'log'> {
  approvals: Pick<ApprovalStore, 'create' | 'get' | 'closeOne'>
  projects: Pick<ProjectStore, 'list' | 'find'>
  sessions: Pick<SessionManager, 'get'>
}

/** The questions of project managers to the owner. Each is a card, and no turn waits for the answer. */
export class PmQuestions {
  constructor(
    private readonly deps: QuestionDeps,
    private readonly seats: Pick<PmSeats, 'seatProject' | 'away' | 'wakeSeat'>,
    private readonly store: PmInbox,
  ) {}

  /**
   * Refuses unless the conversation holds a project's seat and the manager may act on this PC.
   * Lengths are checked after trimming.
   */
  ask(key: string, input: { question: string; options: readonly string[] }): ToolResult {
    const { sessions, emit, log } = this.deps
    const projectId = this.seats.seatProject(key)
    if (projectId === null) return toolError(PM_COPY.notSeat)
    if (this.seats.away(projectId, 'ask')) return toolError(PM_COPY.elsewhere)
    const question = input.question.trim()
    const options = input.options.map((option) => option.trim())
    if (question === '' || question.length > ASK_LIMITS.question) return toolError(PM_COPY.noQuestion)
    if (!validOptions(options)) return toolError(PM_COPY.badOptions)
    // Repeating a question that is still open gives back its id and no second card. Once it is
    // answered or declined, the same words can be asked again.
    const same = this.openAsksIn(projectId).find((ask) => ask.question === question)
    if (same) return toolTexts(PM_COPY.alreadyOpen(same.id))

    const id = shortId()
    const approval = this.createCard({ id, projectId, askedIn: key, question }, options)
    // Logs, event and refresh come after the card is stored, so nobody hears of a card that was
    // rolled back.
    log('pm.ask', key, { ask: id, approval: approval.id })
    log('approval.requested', key, { id: approval.id, tool: PM_ASK_TOOL })
    emit({ type: 'approval.requested', approval })
    sessions.get(key)?.refreshView()
    return toolTexts(PM_COPY.asked(id))
  }

  /** Returns unread events and answers, and marks them as read. */
  inbox(key: string): ToolResult {
    const projectId = this.seats.seatProject(key)
    if (projectId === null) return toolError(PM_COPY.notSeat)
    const { events, answers } = this.store.unread(projectId)
    // Nothing is awaited between reading and marking, so no event can slip in and be marked as
    // read without being returned.
    this.store.markRead(projectId)
    return toolTexts(PM_COPY.inboxFrom, {
      events,
      answers: answers.map(({ id, question, options, answer }) => ({
        ask: id,
        question,
        options: JSON.parse(options),
        answer: answer ?? PM_COPY.declined,
      })),
      open_asks: this.openAsksIn(projectId).map((ask) => ({
        ask: ask.id,
        question: ask.question,
        asked_at: ask.askedAt,
        ...(this.store.isSetAside(ask) && { set_aside: true }),
      })),
    })
  }

  /** Records that the owner has set a question aside, or taken that back. The manager reads it at its next wake. */
  aside(approvalId: string, on: boolean): void {
    const ask = this.findOpenAsk(approvalId)
    if (!ask) return
    // Setting aside and taking back have separate keys, such as `ask:x set-aside` and `ask:x
    // back`. The opposite entry is withdrawn while unread, so after several changes the manager
    // finds only the last one.
    const keyOf = (aside: boolean) => `ask:${ask.id} ${aside ? 'set-aside' : 'back'}`
    this.store.withdraw(ask.projectId, ASIDE_KIND, keyOf(!on))
    this.store.record(ask.projectId, ASIDE_KIND, keyOf(on))
    this.deps.log('pm.aside', null, { ask: ask.id, on })
  }

  /** Records the answer on a question card, and wakes the manager. */
  decided({ id, tool, status, input, sessionKey }: Approval): void {
    if (tool !== PM_ASK_TOOL || status === 'pending' || status === 'interrupted') return
    const ask = this.findOpenAsk(id)
    // A question that is already closed is no longer found, so a second call for the same card
    // does nothing.
    if (!ask) return
    const outcome = status === 'declined' ? 'declined' : 'answered'
    // The answer has to be stored before `wakeSeat`, so that the woken manager finds it in the
    // inbox.
    this.store.closeAsk(ask.id, outcome, outcome === 'declined' ? null : answerOf(input, ask.question))
    this.deps.log('pm.answered', sessionKey, { ask: ask.id, status: outcome })
    this.deps.sessions.get(sessionKey)?.refreshView()
    this.seats.wakeSeat(ask.projectId, 'answer')
  }

  /** Withdraws the open questions that match, with their cards. */
  closeAsks(matches: (ask: Ask) => boolean): void {
    const { approvals, sessions, emit } = this.deps
    for (const ask of this.store.openAsks().filter(matches)) {
      // The row goes even if the card could not be closed; then there is no change to announce.
      const approval = approvals.closeOne(ask.approvalId, 'interrupted')
      this.store.removeAsk(ask.id)
      if (!approval) continue
      emit({ type: 'approval.decided', approval })
      sessions.get(ask.askedIn)?.refreshView()
    }
  }

  /** Updates open questions whose cards were decided, closed or removed while the engine was down. */
  closeDecidedAsks(): void {
    for (const { id, approvalId } of this.store.openAsks()) {
      const card = this.deps.approvals.get(approvalId)
      // A card that is still pending also goes to `decided`, which leaves it as it is.
      if (!card || card.status === 'interrupted') this.store.removeAsk(id)
      else this.decided(card)
    }
  }

  private openAsksIn(projectId: string): Ask[] {
    return this.store.openAsks().filter((ask) => ask.projectId === projectId)
  }

  private findOpenAsk(approvalId: string): Ask | undefined {
    return this.store.openAsks().find((ask) => ask.approvalId === approvalId)
  }

  /** Stores the card and its question, or neither. */
  private createCard(
    ask: Pick<Ask, 'id' | 'projectId' | 'askedIn' | 'question'>,
    labels: string[],
  ): Approval {
    const { approvals, projects, writes } = this.deps
    const { question, askedIn, projectId } = ask
    const header = PM_COPY.cardHeader(projects.find(projectId).name)
    const options = labels.map((label) => ({ label }))
    const input = { questions: [{ question, header, multiSelect: false, options }] }
    // Declared outside the transaction so that the `catch` can still reach a card whose row was
    // rolled back.
    let card: Approval | undefined
    try {
      return writes.atomicallyNow(() => {
        card = approvals.create(askedIn, PM_ASK_TOOL, PM_COPY.cardSummary(question), input)
        this.store.addAsk({ ...ask, approvalId: card.id, options: JSON.stringify(labels) })
        return card
      })
    } catch (error) {
      if (card) approvals.closeOne(card.id, 'interrupted') // The rollback does not reach the approvals held in memory.
      throw error
    }
  }
}

/**
 * Expects trimmed options: "Yes" and "Yes " have become equal by then, and the set shows them as
 * duplicates.
 */
const validOptions = (options: readonly string[]): boolean =>
  options.length >= ASK_LIMITS.fewestOptions &&
  options.length <= ASK_LIMITS.mostOptions &&
  new Set(options).size === options.length &&
  options.every((option) => option !== '' && option.length <= ASK_LIMITS.option)

/**
 * Answers are keyed by the question's text, so the card must carry the same trimmed text as the
 * row. A list like ["A", "B"] becomes "A, B"; a blank or absent answer, as when the card was
 * merely approved, becomes the `approvedBare` text.
 */
const answerOf = (input: unknown, question: string): string => {
  const given = fields(fields(input).answers)[question]
  const text = Array.isArray(given)
    ? given.filter((item) => typeof item === 'string').join(', ')
    : typeof given === 'string' && given.trim()
  return cut(text || PM_COPY.approvedBare, ASK_LIMITS.answer)
}
