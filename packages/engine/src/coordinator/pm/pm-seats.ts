import type { Core } from '../../core'
import type { Conversation, SessionManager } from '../../sessions'
import type { CoordinatorService } from '../coordinator-service'
import type { PmInbox } from './pm-inbox'
import { PM_COPY } from './texts'

/** The reason for a wake, for the event log. */
type WakeReason = 'tick' | 'ask' | 'seat' | 'handoff' | 'start' | 'answer'

export interface SeatDeps extends Pick<Core, 'db' | 'emit' | 'log'> {
  sessions: Pick<SessionManager, 'get' | 'create'>
  coordinator: Pick<CoordinatorService, 'wake' | 'moveSeat' | 'dropWake'>
  /** Whether the project's manager runs on another PC. */
  elsewhere(projectId: string): boolean
  /**
   * Called when a project's manager may have changed: the team network does not offer conversations that manage a
   * project.
   */
  seatsChanged?(): void
}

/** Stores which conversation manages each project (the manager's seat), and wakes it. */
export class PmSeats {
  private readonly removingProjects = new Set<string>()
  private readonly removingKeys = new Set<string>()
  private readonly statements

  constructor(
    private readonly deps: SeatDeps,
    private readonly inbox: Pick<PmInbox, 'unread'>,
  ) {
    const { db } = deps
    const eligible = `SELECT key FROM sessions WHERE project_id = ? AND kind = 'project'
      AND key NOT IN (SELECT session_key FROM coordinator_threads)`
    this.statements = {
      project: db.prepare<[string], { seat: string | null; off: number }>(
        'SELECT pm_session_key AS seat, pm_off AS off FROM projects WHERE id = ?',
      ),
      projectOf: db.prepare<[string], string>('SELECT id FROM projects WHERE pm_session_key = ?').pluck(),
      eligible: db.prepare<[string, string]>(`${eligible} AND key = ?`),
      titled: db
        .prepare<[string, string], string>(
          `${eligible} AND title = ? AND (archived_at IS NULL OR archived_at < updated_at)
           ORDER BY updated_at DESC, rowid DESC`,
        )
        .pluck(),
      seat: db.prepare<[string | null, string]>('UPDATE projects SET pm_session_key = ? WHERE id = ?'),
      choose: db.prepare<[{ key: string | null; projectId: string }]>(
        'UPDATE projects SET pm_session_key = @key, pm_off = @key IS NULL WHERE id = @projectId',
      ),
    }
  }

  /** The conversation that manages the project. Clears a stored one that is no longer valid. */
  seatOf(projectId: string): string | null {
    const key = this.statements.project.get(projectId)?.seat ?? null
    if (key === null || this.validSeat(projectId, key)) return key
    this.store(projectId, null)
    return null
  }

  /** The project that the conversation manages, or null. */
  seatProject(key: string): string | null {
    const projectId = this.statements.projectOf.get(key)
    return projectId !== undefined && this.validSeat(projectId, key) ? projectId : null
  }

  /** Whether the conversation manages a project, and the project's manager runs on this PC. */
  wakesAsPm(key: string): boolean {
    const projectId = this.statements.projectOf.get(key)
    return projectId !== undefined && !this.deps.elsewhere(projectId)
  }

  /** Whether the project has its manager switched on and is not being removed. */
  isManaged(projectId: string): boolean {
    return !this.removingProjects.has(projectId) && this.statements.project.get(projectId)?.off === 0
  }

  /** Whether the project's manager runs on another PC. If so, logs the skipped wake. */
  away(projectId: string, reason: WakeReason): boolean {
    const away = this.deps.elsewhere(projectId)
    if (away) this.deps.log('pm.skip-main', null, { project: projectId, path: reason })
    return away
  }

  /**
   * Makes the conversation the project's manager, as the person chose; null switches the manager off. Returns false if
   * the conversation cannot be one.
   */
  setSeat(projectId: string, key: string | null): boolean {
    const { sessions, coordinator, log, seatsChanged } = this.deps
    if (key !== null && !this.validSeat(projectId, key)) return false
    const before = this.seatOf(projectId)
    this.statements.choose.run({ key, projectId })
    log('pm.seat', key, { project: projectId, from: before, by: 'person' })
    seatsChanged?.()
    if (before === key) return true

    // If a memo about new reports is still queued for the old manager, drop it. The new manager gets one instead or, if
    // there is none, the old conversation gets one again.
    if (before !== null && key !== null) {
      const droppedWake = coordinator.moveSeat(before, key)
      const woken = (droppedWake || this.inbox.unread(projectId).any) && this.wakeSeat(projectId, 'seat')
      if (droppedWake && !woken) this.wakeForReports(key)
    } else if (before !== null) {
      const droppedWake = coordinator.dropWake(before)
      postNote(sessions.get(before), PM_COPY.off)
      if (droppedWake) this.wakeForReports(before)
    }
    if (key !== null) postNote(sessions.get(key), PM_COPY.became)
    return true
  }

  /** Wakes the manager, and creates its conversation if there is none. Returns false if nobody was woken. */
  wakeSeat(projectId: string, reason: WakeReason): boolean {
    const seat = this.away(projectId, reason) ? undefined : this.ensureSeat(projectId)
    if (!seat) return false
    const { events, answers } = this.inbox.unread(projectId)
    this.deps.coordinator.wake(seat, [...events, ...answers.map(({ id }) => `ask:${id} answered`)])
    return true
  }

  /** Moves the threads, and the manager's seat if there is one, to the conversation that continues the old one. */
  handedOver(from: string, to: string): void {
    const { sessions, coordinator, emit, log } = this.deps
    const projectId = this.statements.projectOf.get(from)
    if (projectId === undefined) {
      // If a memo about new reports was still queued in the old conversation, the move has dropped it, so wake the new
      // one.
      if (coordinator.moveSeat(from, to)) this.wakeForReports(to)
      return
    }
    this.store(projectId, to)
    const droppedWake = coordinator.moveSeat(from, to)
    log('pm.seat', to, { project: projectId, from, by: 'handoff', wake: droppedWake })
    emit({ type: 'project.changed' })
    postNote(sessions.get(to), PM_COPY.movedHere(sessions.get(from)?.title ?? ''))
    const woken = (droppedWake || this.inbox.unread(projectId).any) && this.wakeSeat(projectId, 'handoff')
    if (!woken) this.wakeForReports(to)
  }

  /**
   * Forgets only which conversation the manager was. The manager stays switched on, and its next wake finds or creates
   * another conversation.
   */
  sessionRemoving(key: string): void {
    this.removingKeys.add(key)
    const projectId = this.statements.projectOf.get(key)
    if (projectId === undefined) return
    this.store(projectId, null)
    this.deps.emit({ type: 'project.changed' })
  }

  sessionRemoved(key: string): void {
    this.removingKeys.delete(key)
  }

  projectRemoving(projectId: string): void {
    this.removingProjects.add(projectId)
  }

  /** Called when the removal of the project has failed. */
  projectKept(projectId: string): void {
    this.removingProjects.delete(projectId)
  }

  /** Whether the conversation can be the project's manager. */
  private validSeat(projectId: string, key: string): boolean {
    return !this.removingKeys.has(key) && this.statements.eligible.get(projectId, key) !== undefined
  }

  /** Must stay synchronous, so that no other call can create a second conversation for the manager. */
  private ensureSeat(projectId: string): Conversation | undefined {
    const { sessions, emit, log } = this.deps
    if (!this.isManaged(projectId)) return undefined
    const current = this.seatOf(projectId)
    if (current !== null) return sessions.get(current)

    const titled = this.statements.titled.all(projectId, PM_COPY.seatTitle)
    const named = titled.find((key) => this.validSeat(projectId, key))
    const seat = named === undefined ? sessions.create(projectId) : sessions.get(named)
    if (!seat) return undefined
    if (named === undefined) seat.rename(PM_COPY.seatTitle)
    this.store(projectId, seat.key)
    postNote(seat, PM_COPY.became)
    log('pm.seat', seat.key, { project: projectId, by: named === undefined ? 'engine' : 'title' })
    emit({ type: 'project.changed' })
    return seat
  }

  private store(projectId: string, key: string | null): void {
    this.statements.seat.run(key, projectId)
    this.deps.seatsChanged?.()
  }

  private wakeForReports(key: string): void {
    const conversation = this.deps.sessions.get(key)
    if (conversation) this.deps.coordinator.wake(conversation)
  }
}

const postNote = (conversation: Conversation | undefined, text: string): void => {
  conversation?.post('system', text, { kind: 'thread' })
}
