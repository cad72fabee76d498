import { fields, type MessageMeta } from '@pelmoria/contract'
import { Alarm, type Core, localTime, sha256 } from '../core'
import type { DecisionBox } from './decision-box'
import { HOUR_MS } from './morning-digest'
import { DECISIONS_COPY } from './texts'

const NUDGE_TIMES = [
  [11, 30],
  [16, 30],
] as const
const NUDGE_AFTER_MS = 2 * HOUR_MS
/** How many times the same set of decisions is pushed. */
const REPEATS = 2
const MORNING_LOOK_MS = 10 * 60_000
/** If the PC slept through the briefing time for longer than this, the morning card is skipped. */
const MORNING_LATE_MS = HOUR_MS / 2
const HHMM = /^([01]\d|2[0-3]):([0-5]\d)$/
export const MORNING_CHECK = { id: '__decisions', title: DECISIONS_COPY.title }

const PUSH_KEY = 'pm.nudge'
const MORNING_KEY = 'pm.nudge.morning'

interface NudgerDeps extends Pick<Core, 'clock' | 'settings' | 'log'> {
  box: Pick<DecisionBox, 'due' | 'nudged' | 'morning'>
  /** Sends a push notification about this many decisions to the person's phone. */
  send?(count: number): void
  /** "HH:mm"; anything else counts as 08:00. */
  briefingAt(): string
  /** Posts a card into the assistant's conversation. */
  post(text: string, meta: MessageMeta): void
}

const dayId = (at: number): string => {
  const date = new Date(at)
  return `${date.getFullYear()}-${date.getMonth() + 1}-${date.getDate()}`
}

const slotId = (at: number): string => `${dayId(at)} ${new Date(at).getHours()}:${new Date(at).getMinutes()}`

/** The time of the next push reminder. */
const nextSlot = (now: number): number =>
  Math.min(
    ...[0, 1]
      .flatMap((days) => NUDGE_TIMES.map(([hour, minute]) => localTime(now, days, hour, minute)))
      .filter((at) => at > now),
  )

const inQuiet = (now: number): boolean => now < localTime(now, 0, 8) || now >= localTime(now, 0, 22)

/** Reminds the person of what has waited too long: two pushes a day at most, and a card in the morning. */
export class Nudger {
  private readonly pushAlarm: Alarm
  private readonly morningAlarm: Alarm

  constructor(private readonly deps: NudgerDeps) {
    this.pushAlarm = new Alarm(deps.clock)
    this.morningAlarm = new Alarm(deps.clock)
  }

  start(): void {
    this.armPush()
    this.armMorning(this.deps.clock.now())
  }

  stop(): void {
    this.pushAlarm.clear()
    this.morningAlarm.clear()
  }

  private armPush(): void {
    const at = nextSlot(this.deps.clock.now())
    this.pushAlarm.set(at, () => {
      this.tryReminder(() => this.push(slotId(at)))
      this.armPush()
    })
  }

  /**
   * Schedules the next morning card. Checks at least every ten minutes, since the briefing time may be changed
   * meanwhile.
   */
  private armMorning(since: number): void {
    const at = this.briefingTimeOn(since)
    this.morningAlarm.set(Math.min(at > since ? at : Infinity, since + MORNING_LOOK_MS), () => {
      const now = this.deps.clock.now()
      const due = this.briefingTimeOn(now)
      if (since <= due && due <= now && now - due <= MORNING_LATE_MS) {
        this.tryReminder(() => this.morningAt(dayId(due)))
      }
      this.armMorning(now)
    })
  }

  /**
   * Sends one push about everything that has waited too long. The same items are pushed at most `REPEATS` times in a
   * row.
   */
  private push(slot: string): void {
    const { box, clock, settings, send, log } = this.deps
    const now = clock.now()
    const saved = fields(settings.getJson(PUSH_KEY))
    if (saved.slot === slot || inQuiet(now)) return
    const due = box.due(NUDGE_AFTER_MS)
    const [oldest] = due
    if (!oldest) return
    const ids = due.map(({ approval }) => approval.id).sort()
    const set = sha256(ids.join(',')).slice(0, 16)
    const streak = saved.set === set && typeof saved.streak === 'number' ? saved.streak + 1 : 1
    settings.set(PUSH_KEY, JSON.stringify({ slot, set, streak }))
    if (streak > REPEATS) {
      log('nudge.skipped', null, { items: ids.length })
      return
    }
    send?.(ids.length)
    box.nudged(ids)
    log('nudge.sent', null, { channel: 'push', items: ids.length, oldest_ms: now - oldest.askedAt })
  }

  /** Posts the morning card, at most once a day. */
  private morningAt(day: string): void {
    const { box, settings, post, log } = this.deps
    if (settings.get(MORNING_KEY) === day) return
    settings.set(MORNING_KEY, day) // Stored first, so that a failure below does not repeat the card on the same day.
    const digest = box.morning()
    if (!digest) return
    const { text, old, openIds } = digest
    post(text, { kind: 'check', check: MORNING_CHECK, decisions: { old } })
    box.nudged(openIds)
    log('nudge.sent', null, { channel: 'card', items: openIds.length, old: old.length })
  }

  private briefingTimeOn(day: number): number {
    const [, hour = 8, minute = 0] = HHMM.exec(this.deps.briefingAt()) ?? []
    return localTime(day, 0, Number(hour), Number(minute))
  }

  /** Logs an error of one reminder, so that the next ones still run. */
  private tryReminder(remind: () => void): void {
    try {
      remind()
    } catch (error) {
      this.deps.log('nudge.failed', null, { error: String(error) })
    }
  }
}
