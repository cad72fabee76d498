import { type RoomAiRequest, sessionKeyOf } from '@pelmoria/contract'
import { errorText } from '../../core'
import type { Conversation, TurnEnd } from '../../sessions'
import { refusesForGood } from '../refusals'
import type { AnswerFiles } from './answer-files'
import type { RemovedRequests } from './removed-requests'
import type { OpenRequest, Outcome, RequestRows } from './request-rows'
import { roomPrompt } from './room-prompt'
import type { WorkerContext } from './worker-context'

/**
 * Whether the error means that nothing is left to report: the server has the outcome, or no longer knows the request.
 */
export const isSettled = (error: unknown): boolean =>
  /request_not_open|unknown_request/.test(errorText(error))

export interface RoomConversations {
  /**
   * Returns the room's conversation. `folder` is where it works: null for the room's own folder, undefined for no
   * change.
   */
  room(roomId: string, folder?: string | null): Pick<Conversation, 'cwd' | 'send'>
  session(key: string): Pick<Conversation, 'turn' | 'dropHeld' | 'interrupt'> | undefined
  /** The folder of a GitHub repository on this PC. */
  repoDir(repo: string): Promise<string | null>
  accountLabel(conversation: Conversation): string | null
}

/** Runs each request to the AI as a turn of its room's conversation, and posts the result. */
export class RoomRequests {
  private readonly posting = new Set<string>()
  /** The ids of the requests' messages in their conversations. */
  private readonly sent = new Map<string, string>()

  constructor(
    private readonly context: WorkerContext,
    private readonly rows: RequestRows,
    private readonly removed: RemovedRequests,
    private readonly files: AnswerFiles,
    private readonly conversations: RoomConversations,
  ) {}

  /** Restarts the requests that were interrupted when the application ended. */
  resume(): void {
    for (const { id, roomId, prompt } of this.rows.running()) {
      this.context.log('room.resume', { requestId: id })
      try {
        this.sent.set(id, this.conversations.room(roomId).send(prompt, { tag: id }))
      } catch (error) {
        this.recordFailedStart({ id, roomId }, error)
      }
    }
  }

  /**
   * Begins all new requests that the server assigns to this PC, and ends the removed ones. Returns whether the server
   * could be reached.
   */
  async update(): Promise<boolean> {
    const { server, wait, logFailure } = this.context
    try {
      for (const request of await wait(server.claim())) {
        if (this.rows.has(request.id)) continue
        const found = request.repo ? this.conversations.repoDir(request.repo) : Promise.resolve(null)
        this.begin(request, await wait(found.catch(() => null))) // If the search fails, the room's own folder is used.
      }
      await this.removed.end()
      return true
    } catch (error) {
      logFailure('room.claim-failed', error)
      return false
    }
  }

  turnEnded(conversation: Conversation, { tag: requestId, status, answer }: TurnEnd): void {
    if (requestId === null) return
    const outcome: Outcome =
      status === 'done' && answer?.trim()
        ? { kind: 'answer', text: answer, label: this.conversations.accountLabel(conversation) }
        : { kind: status === 'interrupted' ? status : 'failed' }
    this.end(requestId, outcome)
  }

  /** Stops the agent's work for a withdrawn request. */
  stop({ id, roomId }: OpenRequest): void {
    const conversation = this.conversations.session(sessionKeyOf('room', roomId))
    if (!conversation) return
    conversation.dropHeld(this.sent.get(id) ?? '')
    const tag = conversation.turn?.tag ?? null
    // Untagged work belongs to the latest request: the agent goes on after a restart, or after its answer.
    const isLatest = this.rows.running().every((other) => other.roomId !== roomId)
    if (tag !== id && !(tag === null && isLatest)) return
    conversation
      .interrupt()
      .catch((error: unknown) => this.context.logFailure('room.stop-failed', error, { requestId: id }))
  }

  /** Posts the outcomes that the server has not accepted yet. */
  async postOwed(): Promise<void> {
    for (const id of this.rows.owedIds()) await this.post(id)
  }

  private begin(request: RoomAiRequest, folder: string | null): void {
    const { id, roomId } = request
    try {
      const conversation = this.conversations.room(roomId, folder)
      const prompt = roomPrompt(request, conversation.cwd === folder ? folder : null)
      this.rows.add(id, roomId, prompt)
      this.context.log('room.claimed', { requestId: id, roomId })
      this.sent.set(id, conversation.send(prompt, { tag: id }))
    } catch (error) {
      this.recordFailedStart(request, error)
    }
  }

  private recordFailedStart({ id, roomId }: { id: string; roomId: string }, error: unknown): void {
    this.context.logFailure('room.claim-failed', error, { requestId: id })
    this.rows.add(id, roomId, '')
    this.end(id, { kind: 'failed' })
  }

  private end(id: string, outcome: Outcome): void {
    this.rows.end(id, outcome)
    this.sent.delete(id)
    void this.post(id)
  }

  /** Posts the outcome of a request. Never rejects; what the server did not accept is sent again later. */
  private async post(requestId: string): Promise<void> {
    const { signal, wait, log, logFailure } = this.context
    if (signal.aborted || this.posting.has(requestId)) return
    this.posting.add(requestId)
    try {
      await this.removed.end()
      const outcome = this.rows.owed(requestId)
      if (!outcome) return
      const { status, answerId } = await wait(this.reportOutcome(requestId, outcome))
      this.rows.finish(requestId, status, answerId)
      log(`room.${status}`, { requestId })
      this.files.postOwed(requestId)
    } catch (error) {
      logFailure('room.post-failed', error, { requestId })
    } finally {
      this.posting.delete(requestId)
    }
  }

  /**
   * Reports the outcome. Returns the request's final state, and the id of the answer's message if the server names it.
   */
  private async reportOutcome(
    id: string,
    outcome: Outcome,
  ): Promise<{ status: 'answered' | 'failed'; answerId: string | null }> {
    const { server, logFailure } = this.context
    const isAnswer = outcome.kind === 'answer'
    let answerId: string | null = null
    try {
      if (isAnswer) {
        const posted = await server.answer(id, outcome.text, { accountLabel: outcome.label })
        answerId = posted?.id ?? null
      } else await server.fail(id, outcome.kind)
    } catch (error) {
      if (!isSettled(error) && !refusesForGood(error)) throw error
      if (!isSettled(error) && isAnswer) {
        // Report a failure instead, or the room would wait for an answer that the server never accepts.
        logFailure('room.answer-refused', error, { requestId: id })
        return this.reportOutcome(id, { kind: 'failed' })
      }
    }
    return { status: isAnswer ? 'answered' : 'failed', answerId }
  }
}
