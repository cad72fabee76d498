import { type Core, localDate } from '../../core'

/** One paid step of a run. */
export interface Step {
  /** The run's id, or the job's id if another PC sent the node. */
  runId: string
  nodeId: string
  /** The conversation whose run pays; null for a node that runs here for another PC. */
  sessionKey: string | null
}

/**
 * "promised": the run may begin the step, at that price. "begun": the step's model was called. "booked": that is what
 * the step has cost.
 */
type SpendState = 'promised' | 'begun' | 'booked'

export interface SpendRow extends Step {
  usd: number
  state: SpendState
  /** The clip that the step ordered or waits for. Steps that share a clip pay for it once. */
  clip: string | null
}

interface StoredRow extends SpendRow {
  at: number
  day: string
  origin: SpendOrigin
}

/** "remote" are nodes that other PCs sent. */
export type SpendOrigin = 'here' | 'remote'

export const originOf = ({ sessionKey }: Pick<Step, 'sessionKey'>): SpendOrigin =>
  sessionKey === null ? 'remote' : 'here'

export const isSameStep = (
  one: Pick<Step, 'runId' | 'nodeId'>,
  other: Pick<Step, 'runId' | 'nodeId'>,
): boolean => one.runId === other.runId && one.nodeId === other.nodeId

const ROW = 'session_key AS sessionKey, run_id AS runId, node_id AS nodeId, usd, state, clip'
/** Whether the same cost is booked already. */
const BOOKED = `SELECT 1 FROM image_spend
  WHERE run_id = @runId AND node_id = @nodeId AND usd = @usd AND state = 'booked'`

/** The table of everything that generation costs. On a full disk, rows wait in memory, and reads include them. */
export class SpendRows {
  private readonly statements
  /** Rows that could not be stored yet, in order. */
  private unstored: StoredRow[] = []

  constructor(private readonly core: Pick<Core, 'db' | 'writes' | 'clock'>) {
    const { db, writes } = core
    this.statements = {
      // On a full disk these writes are deferred and do not fail, because the money is already spent.
      remove: writes.prepare<[StoredRow]>(
        `DELETE FROM image_spend WHERE run_id = @runId AND node_id = @nodeId AND state <> 'booked'`,
      ),
      add: writes.prepare<[StoredRow]>(
        `INSERT INTO image_spend (at, day, session_key, run_id, node_id, usd, origin, state, clip)
         SELECT @at, @day, @sessionKey, @runId, @nodeId, @usd, @origin, @state, @clip
         WHERE @state <> 'booked' OR NOT EXISTS (${BOOKED})`,
      ),
      booked: db.prepare<[StoredRow]>(BOOKED),
      open: db.prepare<[], SpendRow>(`SELECT ${ROW} FROM image_spend WHERE state <> 'booked' ORDER BY rowid`),
      day: db
        .prepare<[string, SpendOrigin], number>(
          `SELECT total(usd) FROM image_spend WHERE day = ? AND origin = ? AND state = 'booked'`,
        )
        .pluck(),
      conversation: db
        .prepare<[string], number>(
          `SELECT total(usd) FROM image_spend WHERE session_key = ? AND state = 'booked'`,
        )
        .pluck(),
      payment: db.prepare<[{ clip: string; since: number }], Pick<SpendRow, 'runId' | 'nodeId' | 'usd'>>(
        `SELECT run_id AS runId, node_id AS nodeId, usd FROM image_spend
         WHERE state = 'booked' AND clip = @clip AND at >= @since ORDER BY rowid DESC`,
      ),
      wasBooked: db.prepare<[Pick<Step, 'runId' | 'nodeId'> & { clip: string; since: number }]>(
        `SELECT 1 FROM image_spend WHERE state = 'booked'
           AND (run_id = @runId AND node_id = @nodeId OR clip = @clip AND at >= @since)`,
      ),
    }
  }

  /** Stores each row in place of its step's promised or begun one. A row of $0 only removes that. */
  put(rows: readonly SpendRow[]): void {
    const { db, writes, clock } = this.core
    if (!db.open || rows.length === 0) return // the engine is closed, but a run has outlived it
    const at = clock.now()
    const datedRows = rows.map((row) => ({ ...row, at, day: localDate(at), origin: originOf(row) }))
    writes.atomically(() => {
      for (const row of datedRows) {
        this.statements.remove.run(row)
        if (row.usd > 0) this.statements.add.run(row)
      }
    })
    if (writes.waiting) this.unstored.push(...datedRows)
  }

  /**
   * Rows that are promised or begun, but not booked. A row that waits in memory replaces the stored one of its step.
   */
  open(): SpendRow[] {
    if (!this.core.db.open) return []
    return this.stillUnstored().reduce<SpendRow[]>((rows, row) => {
      const others = rows.filter((other) => !isSameStep(row, other))
      return row.state === 'booked' || row.usd === 0 ? others : [...others, row]
    }, this.statements.open.all())
  }

  bookedOn(day: string, origin: SpendOrigin): number {
    const stored = this.statements.day.get(day, origin) ?? 0
    return stored + this.unstoredUsd((row) => row.day === day && row.origin === origin)
  }

  bookedUsdIn(sessionKey: string): number {
    const stored = this.statements.conversation.get(sessionKey) ?? 0
    return stored + this.unstoredUsd((row) => row.sessionKey === sessionKey)
  }

  /** Whether the order is booked already: under its step, or under its clip since the time of the order. */
  wasBooked(order: Pick<Step, 'runId' | 'nodeId'> & { clip: string; since: number }): boolean {
    return this.statements.wasBooked.get(order) !== undefined
  }

  /** The latest booking of a clip since the time of its order. */
  paymentFor(clip: string, since: number): Pick<SpendRow, 'runId' | 'nodeId' | 'usd'> | undefined {
    return this.statements.payment.get({ clip, since })
  }

  /**
   * The sum of the booked rows in memory that `counts` selects. Delayed writes are stored one after the other, so some
   * of these rows may be in the database already. They are left out.
   */
  private unstoredUsd(counts: (row: StoredRow) => boolean): number {
    return this.stillUnstored()
      .filter((row) => row.state === 'booked' && counts(row) && !this.statements.booked.get(row))
      .reduce((sum, { usd }) => sum + usd, 0)
  }

  /** The rows that are not stored yet. Forgets them once all delayed writes are done. */
  private stillUnstored(): readonly StoredRow[] {
    if (!this.core.writes.waiting) this.unstored = []
    return this.unstored
  }
}
