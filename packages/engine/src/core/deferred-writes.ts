import type { RunResult } from 'better-sqlite3'
import { type Clock, systemClock, type Timer } from './clock'
import type { Db } from './db'
import { DISK_FULL, isDiskFull } from './file-trouble'

const RETRY_MS = 2000
/** The assumed result of a deferred statement: it changes one row. */
const DEFERRED: RunResult = { changes: 1, lastInsertRowid: 0 }

type Write = () => RunResult

/** A transaction in progress. */
interface Group {
  writes: Write[]
  /** The disk is full, so the statements are only collected. */
  deferred: boolean
}

/** Prepares statements: either the database itself, or its deferred writes. */
export type Statements = Pick<Db, 'prepare'>

/**
 * For writes that record what has already happened, such as an agent's answer. If the disk is full, they do not fail
 * but wait in memory, and are stored in the same order once there is space. Until then reads do not return them, and a
 * crash loses them.
 */
export class DeferredWrites {
  /** Transactions that wait for space, oldest first. */
  private readonly backlog: Write[][] = []
  private readonly listeners = new Set<(first: boolean) => void>()
  private group: Group | null = null
  private retry: Timer | null = null

  constructor(
    private readonly db: Db,
    private readonly clock: Clock = systemClock,
  ) {}

  /** Whether some writes are not stored yet, so that reads miss them. */
  get waiting(): boolean {
    return this.backlog.length > 0
  }

  /** Prepares a statement whose `run` is deferred while the disk is full. */
  readonly prepare = ((sql: string) => {
    const statement = this.db.prepare(sql)
    const run = statement.run.bind(statement)
    return Object.assign(statement, { run: (...params: unknown[]) => this.write(() => run(...params)) })
  }) as Db['prepare']

  /** Runs a transaction that is deferred as a whole. Inside it, use only statements prepared by this object. */
  readonly atomically = <Result>(store: () => Result): Result => {
    if (this.group || this.db.inTransaction) return store() // part of the outer transaction
    const group: Group = { writes: [], deferred: !this.flush() }
    let done: { result: Result } | undefined
    this.group = group
    try {
      this.db.transaction(() => {
        done = { result: store() }
        // On a full disk SQLite may end the transaction by itself.
        group.deferred ||= !this.db.inTransaction
        if (group.deferred) throw new Error(DISK_FULL) // rolls back
      })()
    } catch (error) {
      if (!done || !(group.deferred || isDiskFull(error))) throw error
      this.defer(group.writes)
    } finally {
      this.group = null
    }
    return (done as { result: Result }).result
  }

  /** Runs a transaction that throws if the disk is full. For actions that can still be refused. */
  readonly atomicallyNow = <Result>(store: () => Result): Result => {
    if (!this.flush()) throw new Error(DISK_FULL)
    return this.db.transaction(store)()
  }

  /** Called for each deferred transaction. `first` is true if no other one was waiting. */
  onDeferred(listener: (first: boolean) => void): void {
    this.listeners.add(listener)
  }

  /** Stores what still fits on the disk. The rest is lost. */
  stop(): void {
    if (this.retry) this.clock.clearTimeout(this.retry)
    this.flush()
  }

  /** Runs the statement. On a full disk it is deferred instead, together with its whole transaction. */
  private write(write: Write): RunResult {
    const { group } = this
    if (!group) return this.db.inTransaction ? write() : this.writeOutsideTransaction(write)
    group.writes.push(write)
    const result = !group.deferred && this.db.inTransaction ? unlessFull(write) : null
    group.deferred = result === null
    return result ?? DEFERRED
  }

  private writeOutsideTransaction(write: Write): RunResult {
    const result = this.flush() ? unlessFull(write) : null
    if (!result) this.defer([write])
    return result ?? DEFERRED
  }

  private defer(writes: Write[]): void {
    if (writes.length === 0) return
    this.backlog.push(writes)
    this.retryLater()
    for (const listener of this.listeners) listener(this.backlog.length === 1)
  }

  private retryLater(): void {
    this.retry ??= this.clock.setTimeout(() => {
      this.retry = null
      if (this.db.open && !this.flush()) this.retryLater()
    }, RETRY_MS)
    this.retry.unref?.()
  }

  /** Stores the waiting transactions. Returns false if some still wait. */
  private flush(): boolean {
    for (let writes = this.backlog[0]; writes; writes = this.backlog[0]) {
      try {
        this.db.transaction(() => writes.map((write) => write()))()
      } catch (error) {
        if (isDiskFull(error)) return false
        // Its caller cannot handle the error any more. Skip this transaction, so that the next ones are stored.
        console.error('[pelmoria] a deferred write failed', error)
      }
      this.backlog.shift()
    }
    return true
  }
}

const unlessFull = (write: Write): RunResult | null => {
  try {
    return write()
  } catch (error) {
    if (isDiskFull(error)) return null
    throw error
  }
}
