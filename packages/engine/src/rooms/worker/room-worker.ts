/*
 * Wires the parts of the room worker together and decides when they run. Changes from the server,
 * a timer and a relink all lead to `requestRound`, which keeps at most one chain of rounds going.
 * A round links GitHub, posts owed outcomes, claims new requests and then syncs the approvals. All
 * parts share one context, whose signal ends the work on `stop`.
 */
import {
  type Approval,
  type EngineEvent,
  isKeyOf,
  type RoomChange,
  type RoomChangeKind,
  type RoomTable,
} from '@pelmoria/contract'
import type { ApprovalStore } from '../../approvals'
import { bounded, type Core, errorText, startTimer } from '../../core'
import type { RoomServer } from '../room-server'
import { AnswerFiles } from './answer-files'
import { ApprovalMirror } from './approval-mirror'
import { GithubLinker, type GithubTokens } from './github-link'
import { RemovedRequests } from './removed-requests'
import { RequestRows } from './request-rows'
import { type RoomConversations, RoomRequests } from './room-requests'
import type { WorkerContext } from './worker-context'

const ROOM_TICK_MS = 30_000

const CHANGE_KINDS: Partial<Record<RoomTable, RoomChangeKind>> = {
  room_members: 'members',
  room_approvals: 'approvals',
  documents: 'documents',
}

interface RoomWorkerDeps extends RoomConversations, GithubTokens {
  server: RoomServer
  approvals: ApprovalStore
}

/**
 * Handles "@AI" requests for this PC. Runs a round after each change of a request or an approval in the cloud, while a
 * request is open after any change of a room, and otherwise every half minute.
 */
export class RoomWorker {
  readonly decide: ApprovalMirror['decide']
  readonly attach: AnswerFiles['attach']
  readonly turnEnded: RoomRequests['turnEnded']

  private readonly context: WorkerContext
  private readonly rows: RequestRows
  private readonly removed: RemovedRequests
  private readonly requests: RoomRequests
  private readonly files: AnswerFiles
  private readonly mirror: ApprovalMirror
  private readonly github: GithubLinker

  private readonly stopper = new AbortController()
  /**
   * Also marks the worker as started: while it is null, no round can be requested and decided
   * approvals are ignored.
   */
  private stopListening: (() => void) | null = null
  private cancelNextRound = () => {}
  private round: Promise<void> | null = null
  /** Set when something changes during a round. Another round then follows. */
  private isRoundDue = false

  constructor(
    core: Pick<Core, 'db' | 'writes' | 'clock' | 'emit' | 'log'>,
    private readonly deps: RoomWorkerDeps,
  ) {
    const { signal } = this.stopper
    const log = (kind: string, detail: object) => core.log(kind, null, detail)
    this.context = {
      server: deps.server,
      clock: core.clock,
      emit: core.emit,
      log,
      signal,
      wait: (promise) => bounded(promise, { signal }),
      logFailure: (kind, error, detail) => {
        if (!signal.aborted) log(kind, { ...detail, error: errorText(error) })
      },
    }
    this.rows = new RequestRows(core)
    // The arrow function reads `this.requests` only when it is called. That field is still unset
    // here, because `RoomRequests` itself needs `removed`.
    this.removed = new RemovedRequests(this.context, this.rows, (request) => this.requests.stop(request))
    this.files = new AnswerFiles(this.context, this.rows, this.removed)
    this.requests = new RoomRequests(this.context, this.rows, this.removed, this.files, deps)
    this.mirror = new ApprovalMirror(this.context, core.db, deps.approvals)
    this.github = new GithubLinker(this.context, deps)
    this.decide = this.mirror.decide.bind(this.mirror)
    this.attach = this.files.attach.bind(this.files)
    this.turnEnded = this.requests.turnEnded.bind(this.requests)
  }

  /**
   * The listener comes first, since `requestRound` does nothing without it.
   */
  start(): void {
    this.stopListening = this.deps.server.onChange((change) => this.handleChange(change))
    this.requests.resume()
    this.requestRound()
  }

  /**
   * Aborting first keeps a running round from starting another one or a new timer. The signal
   * stays aborted, so this instance cannot resume its regular rounds.
   */
  async stop(): Promise<void> {
    this.stopper.abort()
    this.stopListening?.()
    this.stopListening = null
    this.cancelNextRound()
    await this.round
  }

  /** Links the GitHub account now, without the usual wait since the last attempt. */
  relinkGithub(): void {
    this.github.clearWait()
    this.requestRound()
  }

  onEvent(event: EngineEvent): void {
    if (event.type === 'approval.decided' && this.stopListening) this.mirror.closed(event.approval)
    if (event.type !== 'approval.requested' || !isKeyOf('room', event.approval.sessionKey)) return
    // A turn's tag is the id of the request it works on. Cards from untagged turns are not shown
    // from here.
    const requestId = this.deps.session(event.approval.sessionKey)?.turn?.tag
    if (requestId) void this.showInRoom(event.approval, requestId)
  }

  private async showInRoom(card: Approval, requestId: string): Promise<void> {
    await this.removed.end().catch(() => {}) // Without the server `mirror` fails too, and is repeated.
    // Looked up after the await, because ending the removed requests may just have withdrawn this
    // one.
    const isOpen = this.rows.open().some(({ id }) => id === requestId)
    if (isOpen) await this.mirror.mirror(card, requestId)
  }

  private handleChange({ table, roomId }: RoomChange): void {
    if (table !== 'ai_requests') {
      this.context.emit({ type: 'rooms.changed', roomId, what: CHANGE_KINDS[table] ?? 'messages' })
    }
    // Other changes may be a deleted message or a lost membership, which end requests.
    const isForWorker = table === 'ai_requests' || table === 'room_approvals'
    // A change in `documents`, for example, is always announced, but starts a round only while a
    // request is open.
    if (isForWorker || this.rows.open().length > 0) this.requestRound()
  }

  private requestRound(): void {
    if (!this.stopListening) return
    this.isRoundDue = true
    // If a round is running, only the flag above takes effect, and the loop in `runRounds` goes
    // round once more. Several changes during one round therefore lead to a single further round.
    this.round ??= this.runRounds()
  }

  private async runRounds(): Promise<void> {
    const { clock, signal, logFailure } = this.context
    // Drops the pending timer, so that a round started early does not leave two timers behind.
    this.cancelNextRound()
    do {
      // Cleared before the work, not after it, or a change that arrives during the round would be
      // lost.
      this.isRoundDue = false
      // This await also lets `requestRound` store the promise before `round` is reset below. A
      // failed round is logged and still leads to the next timer.
      await this.runRound().catch((error: unknown) => logFailure('room.round-failed', error))
    } while (this.isRoundDue && !signal.aborted)
    this.round = null
    if (signal.aborted) return
    this.cancelNextRound = startTimer(clock, ROOM_TICK_MS, () => this.requestRound())
  }

  private async runRound(): Promise<void> {
    const { server, wait } = this.context
    const me = server.me()
    if (!me?.pcId) return
    await wait(this.github.linkIfDue(me.userId))
    // Outcomes left over from earlier go out before new requests are claimed. A failed post does
    // not reject, so the round goes on.
    await wait(this.requests.postOwed())
    // Send files only when the server can be reached, since failed attempts are counted.
    if (await wait(this.requests.update())) this.files.postOwed()
    await this.mirror.sync()
  }
}
