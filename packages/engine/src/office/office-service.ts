/*
 * Combines this PC's room with the rooms read from the team into one view, and emits it while
 * somebody watches. The first watcher starts a poll that refreshes the team and schedules its
 * successor; local events and changes to what is hidden publish sooner, after a short delay. Both
 * paths end in publish, which skips a view that equals the last one sent. When the last watcher
 * leaves, stop clears the timers and that memory.
 */
import {
  type EngineEvent,
  type EngineEventType,
  type OfficeRoom,
  type OfficeView,
  texts,
} from '@pelmoria/contract'
import type { Core, Timer } from '../core'
import type { SessionSummary } from '../sessions'
import { seatOf, tablesOf } from './seats'
import type { TeamReader } from './team-reader'

export const TEAM_POLL_MS = 10_000
const PUBLISH_DELAY_MS = 500

const HIDE_ROOM = 'office.hideRoom'
const HIDDEN_PROJECTS = 'office.hiddenProjects'

const LOCAL_EVENTS: ReadonlySet<EngineEventType> = new Set([
  'phase',
  'session.changed',
  'session.removed',
  'approval.requested',
  'approval.decided',
  'project.changed',
  'turn.started',
  'turn.ended',
  'turn.activity',
])

interface OfficeDeps extends Pick<Core, 'clock' | 'emit' | 'log' | 'settings'> {
  local: {
    projects(): { id: string; name: string }[]
    sessions(projectId: string): SessionSummary[]
    /** The conversation's pending approvals, the oldest first. */
    pending(key: string): { summary: string }[]
  }
  team: TeamReader
  /** This PC's name, for when the daemon gives none. */
  machine: string
}

/** Builds the office view, and sends changes to the pages that watch it. */
export class OfficeService {
  private watchers = 0
  private pollTimer: Timer | undefined
  private changeTimer: Timer | undefined
  /**
   * Stays true while a refresh is in progress, even across stop, so that a new watcher cannot
   * start a second chain of polls.
   */
  private polling = false
  /**
   * Lets a lasting failure be logged once, and the recovery once.
   */
  private failing = false
  /** The last view that was sent, without its time. */
  private published: string | undefined

  constructor(private readonly deps: OfficeDeps) {}

  view(): OfficeView {
    const at = this.deps.clock.now()
    const { team, rooms: theirs } = this.deps.team.current
    const rooms = [this.localRoom(at), ...theirs]
    const counts = { working: 0, approval: 0, idle: 0, error: 0 }
    for (const { state } of rooms.flatMap(({ tables }) => tables.flatMap(({ seats }) => seats)))
      counts[state]++
    return { rooms, team, counts, at, hiddenRoom: this.hiddenRoom(), hiddenProjects: this.hiddenProjects() }
  }

  hiddenRoom(): boolean {
    return this.deps.settings.get(HIDE_ROOM) === 'true'
  }

  hiddenProjects(): string[] {
    return texts(this.deps.settings.getJson(HIDDEN_PROJECTS))
  }

  /** Whether conversations of this project are hidden from teammates. Null stands for those without a project. */
  hides(projectId: string | null): boolean {
    return this.hiddenRoom() || (projectId !== null && this.hiddenProjects().includes(projectId))
  }

  /** With null as the project, hides or shows the whole PC. Projects that are hidden on their own stay hidden. */
  hide(projectId: string | null, hidden: boolean): void {
    const { settings, log } = this.deps
    if (projectId === null) settings.set(HIDE_ROOM, String(hidden))
    else {
      // Removing the id first prevents duplicates: with a and b hidden, hiding a again stores b,
      // a, and showing it stores b.
      const others = this.hiddenProjects().filter((id) => id !== projectId)
      settings.set(HIDDEN_PROJECTS, JSON.stringify(hidden ? [...others, projectId] : others))
    }
    log('office.hide', null, { projectId, hidden })
    this.changed()
  }

  /**
   * Only the first watcher starts polling, since later ones share the running chain.
   */
  watch(): void {
    this.deps.log('office.watch', null, { watchers: ++this.watchers })
    if (this.watchers === 1) void this.poll()
  }

  /**
   * A surplus call is ignored, so the count cannot fall below 0.
   */
  unwatch(): void {
    if (this.watchers === 0) return
    this.deps.log('office.unwatch', null, { watchers: --this.watchers })
    if (this.watchers === 0) this.stop()
  }

  readonly onEvent = ({ type }: EngineEvent): void => {
    if (LOCAL_EVENTS.has(type)) this.changed()
  }

  /**
   * Resets the count too, so a poll still waiting for the team finds no watchers and schedules
   * nothing. Forgetting the published text makes the next watcher's first poll send a view even if
   * nothing has changed.
   */
  readonly stop = (): void => {
    for (const timer of [this.pollTimer, this.changeTimer]) if (timer) this.deps.clock.clearTimeout(timer)
    this.watchers = 0
    this.pollTimer = this.changeTimer = this.published = undefined
  }

  private localRoom(now: number): OfficeRoom {
    const { local, team, machine } = this.deps
    const { me } = team.current
    // Only the oldest pending approval is passed on for a seat.
    const groups = local.projects().map(({ id, name }) => ({
      id,
      name,
      seats: local.sessions(id).map((session) => seatOf(session, local.pending(session.key)[0])),
      hidden: this.hides(id),
    }))
    return {
      id: 'me',
      person: me?.person ?? '',
      machine: me?.machine || machine,
      mine: true,
      state: 'on',
      lastSeen: null,
      tables: tablesOf(groups, now),
    }
  }

  private async poll(): Promise<void> {
    // If somebody watches again during a refresh, that refresh sees the new count and carries on
    // the chain.
    if (this.polling) return
    const { team, clock, log } = this.deps
    this.polling = true
    try {
      await team.refresh(clock.now())
      if (this.failing) log('office.team.back', null, {})
      this.failing = false
    } catch (error) {
      if (!this.failing) log('office.team.failed', null, { error: (error as Error).message })
      this.failing = true
    }
    // Reached after a failure as well, so polling goes on and local changes are still published.
    this.polling = false
    if (this.watchers === 0) return
    this.pollTimer = clock.setTimeout(() => void this.poll(), TEAM_POLL_MS)
    this.publish()
  }

  /** Publishes the office after a short delay. */
  private changed(): void {
    if (this.watchers === 0) return
    // An event during the delay joins the timer already set, so a burst leads to one view, at most
    // 500 ms after its first event.
    this.changeTimer ??= this.deps.clock.setTimeout(() => {
      this.changeTimer = undefined
      this.publish()
    }, PUBLISH_DELAY_MS)
  }

  private publish(): void {
    const view = this.view()
    // The time differs in each view, so it is set to 0 for the comparison; otherwise every poll
    // would emit.
    const text = JSON.stringify({ ...view, at: 0 })
    if (text === this.published) return
    this.published = text
    this.deps.emit({ type: 'office.changed', view })
  }
}
