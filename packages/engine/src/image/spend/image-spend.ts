import type { ImageSettings, MethodParams } from '@pelmoria/contract'
import { type Core, localDate } from '../../core'
import { roundUsd } from '../flow/usd'
import { changeImageSettings, readImageSettings } from './image-settings'

export interface NodeCost {
  /** The conversation whose run paid; null for a node that ran here for another PC. */
  sessionKey: string | null
  /** For another PC's node, the id of its job. */
  runId: string
  nodeId: string
  usd: number
  origin: 'here' | 'remote'
}

interface Booking extends NodeCost {
  at: number
  day: string
}

/** Whether the same cost is booked already. */
const BOOKED = 'SELECT 1 FROM image_spend WHERE run_id = @runId AND node_id = @nodeId AND usd = @usd'

/** What the models' calls have cost, and the limits that the person set. */
export class ImageSpend {
  private readonly statements
  /** Booked while the disk was full. They count all the same, or an agent could spend on without a question. */
  private unstored: Booking[] = []

  constructor(private readonly core: Pick<Core, 'db' | 'writes' | 'clock' | 'settings'>) {
    const { db, writes } = core
    this.statements = {
      // Deferred, since the money is gone whether or not the disk has room.
      add: writes.prepare<[Booking]>(
        `INSERT INTO image_spend (at, day, session_key, run_id, node_id, usd, origin)
         SELECT @at, @day, @sessionKey, @runId, @nodeId, @usd, @origin WHERE NOT EXISTS (${BOOKED})`,
      ),
      booked: db.prepare<[Booking]>(BOOKED),
      day: db.prepare<[string], number>('SELECT total(usd) FROM image_spend WHERE day = ?').pluck(),
      dayOf: db
        .prepare<[string, string], number>('SELECT total(usd) FROM image_spend WHERE day = ? AND origin = ?')
        .pluck(),
      conversation: db
        .prepare<[string], number>('SELECT total(usd) FROM image_spend WHERE session_key = ?')
        .pluck(),
    }
  }

  /** The same cost counts once: after a kill, a video job that was just booked comes up again. */
  record({ sessionKey, runId, nodeId, usd, origin }: NodeCost): void {
    if (!Number.isFinite(usd) || usd <= 0) return
    if (!this.core.db.open) return // by a run that outlived the engine
    const at = this.core.clock.now()
    const booking = { at, day: localDate(at), sessionKey, runId, nodeId, usd, origin }
    this.statements.add.run(booking)
    if (!this.isStored(booking)) this.unstored.push(booking)
  }

  /** Since local midnight, of both origins unless one is named. */
  today(origin?: NodeCost['origin']): number {
    const day = localDate(this.core.clock.now())
    const { day: all, dayOf } = this.statements
    const stored = (origin ? dayOf.get(day, origin) : all.get(day)) ?? 0
    const isToday = (booking: Booking) => booking.day === day && (!origin || booking.origin === origin)
    return roundUsd(stored + this.waiting(isToday))
  }

  conversation(sessionKey: string): number {
    const stored = this.statements.conversation.get(sessionKey) ?? 0
    return roundUsd(stored + this.waiting((booking) => booking.sessionKey === sessionKey))
  }

  settings(): ImageSettings {
    return readImageSettings(this.core.settings)
  }

  setSettings(change?: MethodParams<'image.setSettings'>): ImageSettings {
    return changeImageSettings(this.core.settings, change)
  }

  private isStored(booking: Booking): boolean {
    return this.statements.booked.get(booking) !== undefined
  }

  private waiting(counts: (booking: Booking) => boolean): number {
    this.unstored = this.unstored.filter((booking) => !this.isStored(booking))
    return this.unstored.filter(counts).reduce((sum, { usd }) => sum + usd, 0)
  }
}
