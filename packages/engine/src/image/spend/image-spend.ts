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

/** What the models' calls have cost, and the limits that the person set. */
export class ImageSpend {
  private readonly statements

  constructor(private readonly core: Pick<Core, 'db' | 'writes' | 'clock' | 'settings'>) {
    const { db, writes } = core
    this.statements = {
      // Deferred, since the money is gone whether or not the disk has room.
      add: writes.prepare<[NodeCost & { at: number; day: string }]>(
        `INSERT INTO image_spend (at, day, session_key, run_id, node_id, usd, origin)
         SELECT @at, @day, @sessionKey, @runId, @nodeId, @usd, @origin
         WHERE NOT EXISTS (SELECT 1 FROM image_spend WHERE run_id = @runId AND node_id = @nodeId AND usd = @usd)`,
      ),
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
    this.statements.add.run({ at, day: localDate(at), sessionKey, runId, nodeId, usd, origin })
  }

  /** Since local midnight, of both origins unless one is named. */
  today(origin?: NodeCost['origin']): number {
    const day = localDate(this.core.clock.now())
    const { day: all, dayOf } = this.statements
    return roundUsd((origin ? dayOf.get(day, origin) : all.get(day)) ?? 0)
  }

  conversation(sessionKey: string): number {
    return roundUsd(this.statements.conversation.get(sessionKey) ?? 0)
  }

  settings(): ImageSettings {
    return readImageSettings(this.core.settings)
  }

  setSettings(change?: MethodParams<'image.setSettings'>): ImageSettings {
    return changeImageSettings(this.core.settings, change)
  }
}
