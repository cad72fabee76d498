import { PERSON, stricter } from '../../approvals'
import { Alarm, type Clock, localTime, wakeDrive } from '../../core'
import { folderExists } from '../../projects'
import { HOUR_KIND, type PmInbox, pmInbox } from './pm-inbox'
import { PmQuestions, type QuestionDeps } from './pm-questions'
import { PmSeats, type SeatDeps } from './pm-seats'

const PM_WAKE_HOURS = [8, 12, 16, 20]
const LEAST_WAIT_MS = 1000

type PmDeps = SeatDeps &
  QuestionDeps & {
    clock: Clock
    /** Whether the managers are woken at fixed hours. */
    wakesByClock: boolean
    /** Keys of pull requests and failed CI runs that need the manager; null if GitHub cannot be read. */
    signals(folder: string): Promise<string[] | null>
  }

export const nextWake = (now: number): number =>
  Math.min(
    ...[0, 1]
      .flatMap((days) => PM_WAKE_HOURS.map((hour) => localTime(now, days, hour)))
      .filter((at) => at > now),
  )

/** Gives each project a manager: a conversation that is woken four times a day to look after it. */
export class PmService {
  readonly seats: PmSeats
  readonly questions: PmQuestions
  private readonly inbox: PmInbox
  private readonly alarm: Alarm
  private stopped = false

  constructor(private readonly deps: PmDeps) {
    this.inbox = pmInbox(deps)
    this.seats = new PmSeats(deps, this.inbox)
    this.questions = new PmQuestions(deps, this.seats, this.inbox)
    this.alarm = new Alarm(deps.clock)
  }

  seatOf(projectId: string): string | null {
    return this.seats.seatOf(projectId)
  }

  /** Whether the project's manager runs on another PC. */
  elsewhere(projectId: string): boolean {
    return this.deps.elsewhere(projectId)
  }

  /**
   * Makes the conversation the project's manager; null switches the manager off. Returns false if the conversation
   * cannot be one.
   */
  setSeat(projectId: string, key: string | null): boolean {
    if (!this.seats.setSeat(projectId, key)) return false
    if (key === null) this.questions.closeAsks((ask) => ask.projectId === projectId)
    this.deps.emit({ type: 'project.changed' })
    return true
  }

  /** Switches off the managers of all projects. */
  switchOff(): void {
    for (const { id } of this.deps.projects.list()) if (this.seats.isManaged(id)) this.setSeat(id, null)
  }

  /** Only open questions are closed here; the removal itself closes the conversation's other cards. */
  sessionRemoving(key: string): void {
    this.seats.sessionRemoving(key)
    this.questions.closeAsks(({ askedIn }) => askedIn === key)
  }

  projectRemoving(projectId: string): void {
    this.seats.projectRemoving(projectId)
    this.questions.closeAsks((ask) => ask.projectId === projectId)
    this.inbox.removeProject(projectId)
  }

  start(): void {
    try {
      this.questions.closeDecidedAsks()
      for (const { id } of this.deps.projects.list()) {
        if (this.hasNews(id)) this.seats.wakeSeat(id, 'start')
      }
    } catch (error) {
      // A full disk must not keep the engine from starting. Unread events wait for the next wake.
      this.deps.log('pm.start-failed', null, { error: String(error) })
    }
    this.stopped = false
    if (this.deps.wakesByClock) this.arm()
  }

  stop(): void {
    this.stopped = true
    this.alarm.clear()
  }

  /**
   * Whether there is something new for the manager. A scheduled wake does not count if its turn was resumed after the
   * restart: the conversation then has the origin "pm" or a stricter one.
   */
  private hasNews(projectId: string): boolean {
    const seat = this.seatOf(projectId)
    if (seat === null) return false
    const { events, answers, any } = this.inbox.unread(projectId)
    const origin = this.deps.sessions.get(seat)?.origin ?? PERSON
    const isWakeResumed = stricter('pm', origin) === origin
    return events.length + answers.length > 0 || (any && !isWakeResumed)
  }

  /** Schedules the next wake. Only after `tick` has ended, so that two never overlap. */
  private arm(): void {
    if (this.stopped) return
    const run = () => void this.tick().finally(() => this.arm())
    this.alarm.set(nextWake(this.deps.clock.now()), run, LEAST_WAIT_MS)
  }

  private async tick(): Promise<void> {
    for (const { id, dir } of this.deps.projects.list()) {
      if (this.stopped) return
      await this.tickProject(id, dir).catch((error) =>
        this.deps.log('pm.tick-failed', null, { project: id, error: String(error) }),
      )
    }
  }

  private async tickProject(id: string, dir: string): Promise<void> {
    const { seats, inbox } = this
    if (!(await wakeDrive(dir)) || !folderExists(dir) || !seats.isManaged(id) || seats.away(id, 'tick'))
      return
    // The manager has other work too, so wake it even if GitHub cannot be reached.
    const keys = await this.deps.signals(dir).catch(() => null)
    if (this.stopped || !seats.isManaged(id)) return
    for (const key of keys ?? []) inbox.record(id, key.startsWith('pr#') ? 'pr' : 'ci', key)
    inbox.record(id, HOUR_KIND, HOUR_KIND)
    seats.wakeSeat(id, 'tick')
  }
}
