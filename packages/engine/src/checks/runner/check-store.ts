import { randomUUID } from 'node:crypto'
import { type CheckRunStatus, type LastCheckRun, parseJson, texts } from '@pelmoria/contract'
import type { Core } from '../../core'

export type CheckTrigger = 'schedule' | 'catch-up' | 'manual' | 'event'

interface HeldRun {
  runId: string
  checkId: string
  cards: string[]
}

export const DEFAULT_BRIEFING_AT = '08:00'
const BRIEFING_KEY = 'checks.briefing_at'
const BRIEFING_LAST_KEY = 'checks.briefing_last'
const MEMORY_MAX = 100
const enabledKey = (checkId: string) => `check.enabled.${checkId}`
const enabledAtKey = (checkId: string) => `check.enabled_at.${checkId}`
const memoryKey = (checkId: string) => `check.memory.${checkId}`

/** Stores every run, each check's switch and memory, and the time of the morning briefing. */
export class CheckStore {
  private readonly settings
  private readonly statements

  constructor({ db, writes, settings }: Pick<Core, 'db' | 'writes' | 'settings'>) {
    this.settings = settings
    this.statements = {
      // Runs begin and end by timers, where an error about a full disk would reach nobody. So these writes wait until
      // there is space.
      insert: writes.prepare<[string, string, CheckRunStatus, CheckTrigger, number, number | null]>(
        'INSERT INTO check_runs (id, check_id, status, trigger, started_at, ended_at) VALUES (?, ?, ?, ?, ?, ?)',
      ),
      end: writes.prepare<[CheckRunStatus, number, string | null, string | null, string]>(
        'UPDATE check_runs SET status = ?, ended_at = ?, error = ?, held = ? WHERE id = ?',
      ),
      deliver: writes.prepare<[number, string]>('UPDATE check_runs SET delivered_at = ? WHERE id = ?'),
      interrupt: writes.prepare<[number]>(
        `UPDATE check_runs SET status = 'interrupted', ended_at = ?, error = 'restart' WHERE status = 'running'`,
      ),
      running: db.prepare<[], number>(`SELECT count(*) FROM check_runs WHERE status = 'running'`).pluck(),
      last: db.prepare<[string], LastCheckRun>(
        `SELECT started_at AS at, status, error FROM check_runs WHERE check_id = ?
         ORDER BY started_at DESC, rowid DESC LIMIT 1`,
      ),
      between: db.prepare<[string, number, number]>(
        'SELECT 1 FROM check_runs WHERE check_id = ? AND started_at BETWEEN ? AND ?',
      ),
      held: db.prepare<[], { runId: string; checkId: string; held: string }>(
        `SELECT id AS runId, check_id AS checkId, held FROM check_runs
         WHERE held IS NOT NULL AND delivered_at IS NULL ORDER BY started_at, rowid`,
      ),
    }
  }

  /** Returns the run's id. */
  begin(checkId: string, trigger: CheckTrigger, now: number): string {
    const id = randomUUID()
    this.statements.insert.run(id, checkId, 'running', trigger, now, null)
    return id
  }

  /** Records a run that was skipped. */
  skipped(checkId: string, trigger: CheckTrigger, now: number): void {
    this.statements.insert.run(randomUUID(), checkId, 'skipped', trigger, now, now)
  }

  end(
    runId: string,
    status: CheckRunStatus,
    now: number,
    { error, held = [] }: { error?: string; held?: string[] } = {},
  ): void {
    this.statements.end.run(status, now, error ?? null, held.length > 0 ? JSON.stringify(held) : null, runId)
  }

  last(checkId: string): LastCheckRun | null {
    return this.statements.last.get(checkId) ?? null
  }

  /** Ignores runs in the future, since the clock may have been wrong. */
  ranBetween(checkId: string, from: number, now: number): boolean {
    return this.statements.between.get(checkId, from, now) !== undefined
  }

  /** Marks leftover runs as interrupted: the engine has ended while they were running. Returns their number. */
  interruptLeftovers(now: number): number {
    const runs = this.statements.running.get() ?? 0
    if (runs > 0) this.statements.interrupt.run(now)
    return runs
  }

  /** The runs whose cards wait for a briefing, oldest first. */
  held(): HeldRun[] {
    return this.statements.held.all().map(({ held, ...run }) => ({ ...run, cards: texts(parseJson(held)) }))
  }

  markDelivered(runIds: readonly string[], now: number): void {
    for (const id of runIds) this.statements.deliver.run(now, id)
  }

  enabled(checkId: string): boolean {
    return this.settings.get(enabledKey(checkId)) !== '0'
  }

  setEnabled(checkId: string, on: boolean, now: number): void {
    if (on && !this.enabled(checkId)) this.skipMissed(checkId, now)
    this.settings.set(enabledKey(checkId), on ? '1' : '0')
  }

  /** Runs that were due before `now` are not made up for. */
  skipMissed(checkId: string, now: number): void {
    this.settings.set(enabledAtKey(checkId), String(now))
  }

  /** The time of the last `skipMissed`; 0 if there was none. */
  missedSkippedAt(checkId: string): number {
    return Number(this.settings.get(enabledAtKey(checkId))) || 0
  }

  /** The keys that the check has remembered, oldest first. */
  memory(checkId: string): string[] {
    return texts(this.settings.getJson(memoryKey(checkId)))
  }

  remembered(checkId: string, key: string): boolean {
    return this.memory(checkId).includes(key)
  }

  /** Stores that the check need not bring this up again, such as an offer that the person has declined. */
  remember(checkId: string, key: string): void {
    const keys = [...this.memory(checkId).filter((known) => known !== key), key]
    this.settings.set(memoryKey(checkId), JSON.stringify(keys.slice(-MEMORY_MAX)))
  }

  /** The stored text. It may not be a valid time. */
  get briefingAt(): string {
    return this.settings.get(BRIEFING_KEY) ?? DEFAULT_BRIEFING_AT
  }

  set briefingAt(hhmm: string) {
    this.settings.set(BRIEFING_KEY, hhmm)
  }

  /** The scheduled time of the last briefing; 0 if there was none. */
  get briefingLast(): number {
    return Number(this.settings.get(BRIEFING_LAST_KEY)) || 0
  }

  set briefingLast(slot: number) {
    this.settings.set(BRIEFING_LAST_KEY, String(slot))
  }
}
