import { randomUUID } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, rmSync, statSync } from 'node:fs'
import path from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import {
  DEFAULT_MEETING_SETTINGS,
  isMeetingSettings,
  type MeetingModelIds,
  type MeetingRecord,
  type MeetingSettings,
  type MeetingStartArgs,
  type MeetingStatus,
  meetingTitle,
} from '@pelmoria/contract'
import { type Db, errorText, readJson, renameWithRetrySync, writeFileDurableSync } from '../core'
import { emptyDetail, readDetail } from './meeting-detail'
import { meetingError } from './meeting-error'
import { recoverTruncatedWav } from './wav'

const RECORD_FILE = 'meeting.json'
const AUDIO_FILE = 'audio.wav'
const SETTINGS_FILE = 'settings.json'
const STATUSES: readonly MeetingStatus[] = ['recording', 'recorded', 'processing', 'done', 'failed']
const RETENTION_DAYS_MS = 30 * 24 * 3_600_000

interface MeetingStoreOptions {
  db: Db
  rootDir: string
  now?: () => number
  log?: (line: string) => void
}

interface Row {
  id: string
  status: MeetingStatus
  source: string
  started_at: number
  duration_sec: number
  minutes_path: string | null
  error: string | null
}

/** Every meeting of this PC: a row in the database and a folder each. All records are held in memory after `load`. */
export class MeetingStore {
  readonly rootDir: string
  private readonly db: Db
  private readonly now: () => number
  private readonly log: (line: string) => void
  private readonly records = new Map<string, MeetingRecord>()
  /** Meetings whose file could not be read, with the error. Each use tries again, and the file is never overwritten. */
  private readonly readErrors = new Map<string, unknown>()
  /** Meetings with a damaged file. The file is moved aside before the next save. */
  private readonly broken = new Set<string>()

  constructor({ db, rootDir, now = Date.now, log = console.warn }: MeetingStoreOptions) {
    this.db = db
    this.rootDir = rootDir
    this.now = now
    this.log = log
  }

  /** Loads all meetings. Yields after each one, so that other work can run in between. */
  *load(): Generator<void> {
    for (const row of this.db.prepare('SELECT * FROM meetings').all() as Row[]) {
      if (STATUSES.includes(row.status)) this.loadDetail(recordOf(row))
      else this.log(`[meeting] unknown status skipped: ${row.id}`)
      yield
    }
  }

  dirOf(id: string): string {
    return path.join(this.rootDir, id)
  }

  audioPath(id: string): string {
    return path.join(this.dirOf(id), AUDIO_FILE)
  }

  hasAudio(id: string): boolean {
    return existsSync(this.audioPath(id))
  }

  get(id: string): MeetingRecord | null {
    return this.records.has(id) ? this.getOrThrow(id) : null
  }

  getOrThrow(id: string): MeetingRecord {
    return structuredClone(this.stored(id))
  }

  /**
   * Latest start first. Returns the stored records themselves, since copying every transcript would block the engine.
   */
  list(): Readonly<MeetingRecord>[] {
    return [...this.records.values()]
      .map((one) => this.withDetail(one))
      .sort((a, b) => b.startedAt - a.startedAt)
  }

  create(
    { source, fileName, projectId, startedAt = this.now() }: MeetingStartArgs,
    models: MeetingModelIds,
  ): MeetingRecord {
    const id = randomUUID()
    try {
      return this.save({
        ...emptyDetail(id),
        ...(fileName && { importedFileName: fileName }),
        ...(projectId && { projectId }),
        source,
        status: 'recording',
        startedAt: Math.min(startedAt, this.now()),
        durationSec: 0,
        models,
        minutesPath: null,
      })
    } catch (error) {
      rmSync(this.dirOf(id), { recursive: true, force: true })
      throw error
    }
  }

  save(record: MeetingRecord): MeetingRecord {
    const { status, source, startedAt, durationSec, minutesPath, error, ...detail } = record
    const { id } = record
    if (this.readErrors.has(id)) throw this.readErrors.get(id)
    mkdirSync(this.dirOf(id), { recursive: true })
    this.moveBrokenAside(id)
    writeFileDurableSync(this.detailPath(id), JSON.stringify(detail))
    this.saveRow(record)
    return this.remember(record)
  }

  /**
   * Saves the end of a recording or a job, which must also work on a full disk. If the save fails, the record (with the
   * fields of `unsaved`) changes in memory only, and the next start recovers the meeting from the stored state.
   */
  saveOrKeep(record: MeetingRecord, unsaved?: Partial<MeetingRecord>): MeetingRecord {
    try {
      return this.save(record)
    } catch (error) {
      this.log(`[meeting] saving ${record.id} failed: ${errorText(error)}`)
      return this.remember({ ...record, ...unsaved })
    }
  }

  /**
   * Sets the minutes and the status "done" in one write. Only after that may the audio be deleted; a failure to do so
   * is logged. Returns the stored record itself, not a copy.
   */
  setMinutes(id: string, minutesPath: string): Readonly<MeetingRecord> {
    const saved: MeetingRecord = { ...this.stored(id), minutesPath, status: 'done' }
    this.saveRow(saved)
    this.records.set(id, saved)
    // Without any words in the minutes, the audio is the only record of the meeting.
    const hasWords = saved.runs.some(({ text }) => text.trim())
    if (hasWords && this.getSettings().audioRetention === 'after-minutes') this.tryDeleteAudio(id)
    return saved
  }

  deleteAudio(id: string): void {
    if (!this.records.has(id)) throw meetingError('meeting_not_found')
    rmSync(this.audioPath(id), { force: true })
  }

  deleteMeeting(id: string): void {
    if (!this.records.has(id)) throw meetingError('meeting_not_found')
    rmSync(this.dirOf(id), { recursive: true, force: true })
    this.db.prepare('DELETE FROM meetings WHERE id = ?').run(id)
    for (const known of [this.records, this.readErrors, this.broken]) known.delete(id)
  }

  /** Sets meetings that a crash or a quit left "recording" or "processing" to "recorded". */
  recoverInterrupted(isLive: (id: string) => boolean): MeetingRecord[] {
    return this.list()
      .filter(({ id, status }) => (status === 'recording' || status === 'processing') && !isLive(id))
      .map(({ id }) => this.recover(id))
  }

  /** A meeting whose audio cannot be repaired now is "recorded" in memory only, so that the next start tries again. */
  recover(id: string): MeetingRecord {
    const record = this.getOrThrow(id)
    if (record.status === 'recording' && record.source === 'import') record.isCut = true
    try {
      if (record.status === 'recording') {
        record.durationSec = this.hasAudio(id) ? recoverTruncatedWav(this.audioPath(id)).durationSec : 0
      }
    } catch (error) {
      this.log(`[meeting] repairing the recording of ${id} failed: ${errorText(error)}`)
      return this.remember({ ...record, status: 'recorded', error: 'meeting_wav_invalid' })
    }
    return this.saveOrKeep({ ...record, status: 'recorded' })
  }

  /** Repairs the audio if `recover` could not: the record has no length then, and the header lacks the last seconds. */
  withRepairedAudio(id: string): MeetingRecord {
    const record = this.getOrThrow(id)
    if (record.durationSec > 0) return record
    return this.saveOrKeep({ ...record, ...recoverTruncatedWav(this.audioPath(id)) })
  }

  /** Returns the meetings whose audio was deleted. */
  sweepExpiredAudio(): string[] {
    if (this.getSettings().audioRetention !== 'after-30-days') return []
    return this.list()
      .filter(
        (one) =>
          one.status === 'done' &&
          one.minutesPath &&
          this.hasAudio(one.id) &&
          this.now() - this.retentionStart(one) >= RETENTION_DAYS_MS,
      )
      .map(({ id }) => id)
      .filter((id) => this.tryDeleteAudio(id))
  }

  /**
   * When the 30 days begin after which a recording is deleted. An imported meeting may be long past, so they begin with
   * its import.
   */
  private retentionStart({ id, source, startedAt }: MeetingRecord): number {
    return source === 'import' ? statSync(this.audioPath(id)).mtimeMs : startedAt
  }

  getSettings(): MeetingSettings {
    const stored = readJson(path.join(this.rootDir, SETTINGS_FILE))
    return { audioRetention: (isMeetingSettings(stored) ? stored : DEFAULT_MEETING_SETTINGS).audioRetention }
  }

  setSettings({ audioRetention }: MeetingSettings): MeetingSettings {
    mkdirSync(this.rootDir, { recursive: true })
    writeFileDurableSync(path.join(this.rootDir, SETTINGS_FILE), JSON.stringify({ audioRetention }))
    return { audioRetention }
  }

  storageInfo(): { dir: string; totalBytes: number } {
    mkdirSync(this.rootDir, { recursive: true })
    return { dir: this.rootDir, totalBytes: bytesBelow(this.rootDir) }
  }

  private detailPath(id: string): string {
    return path.join(this.dirOf(id), RECORD_FILE)
  }

  private stored(id: string): Readonly<MeetingRecord> {
    const record = this.records.get(id)
    if (!record) throw meetingError('meeting_not_found')
    return this.withDetail(record)
  }

  private saveRow(record: MeetingRecord): void {
    const { id, status, source, startedAt, durationSec, minutesPath, error = null } = record
    this.db
      .prepare(
        `INSERT OR REPLACE INTO meetings (id, title, status, source, started_at, duration_sec, minutes_path, error)
         VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
      )
      .run(id, meetingTitle(record), status, source, startedAt, durationSec, minutesPath, error)
  }

  /** Stores a copy, so that the caller can go on changing its own. */
  private remember(record: MeetingRecord): MeetingRecord {
    this.records.set(record.id, structuredClone(record))
    return record
  }

  /** Reads the meeting's file again if that has failed before. */
  private withDetail(record: MeetingRecord): MeetingRecord {
    return this.readErrors.has(record.id) ? this.loadDetail(record) : record
  }

  /** Combines the row's fields in `bare` with those of the meeting's file. */
  private loadDetail(bare: MeetingRecord): MeetingRecord {
    const { id, status, source, startedAt, durationSec, minutesPath, error } = bare
    let record = bare
    try {
      const detail = readDetail(this.detailPath(id), id)
      this.readErrors.delete(id)
      if (detail === 'broken') {
        this.broken.add(id)
        this.log(`[meeting] unreadable meeting detail: ${id}`)
      } else if (detail !== 'missing') {
        record = { ...detail, status, source, startedAt, durationSec, minutesPath, ...(error && { error }) }
      }
    } catch (failure) {
      if (!this.readErrors.has(id)) this.log(`[meeting] unreadable meeting detail: ${id}`)
      this.readErrors.set(id, failure)
    }
    this.records.set(id, record)
    return record
  }

  private moveBrokenAside(id: string): void {
    if (this.broken.has(id) && existsSync(this.detailPath(id))) {
      renameWithRetrySync(this.detailPath(id), path.join(this.dirOf(id), `meeting.broken-${this.now()}.json`))
    }
    this.broken.delete(id)
  }

  private tryDeleteAudio(id: string): boolean {
    try {
      this.deleteAudio(id)
      return true
    } catch (error) {
      this.log(`[meeting] deleting the audio of ${id} failed: ${errorText(error)}`)
      return false
    }
  }
}

/** Loads all meetings before it returns; `openMeetingStore` lets other work run in between. */
export const createMeetingStore = (options: MeetingStoreOptions): MeetingStore => {
  const store = new MeetingStore(options)
  Array.from(store.load())
  return store
}

/**
 * Loads the store. The engine's other work gets a turn after each meeting, since a year of transcripts takes a second.
 */
export const openMeetingStore = async (options: MeetingStoreOptions): Promise<MeetingStore> => {
  const store = new MeetingStore(options)
  for (const _read of store.load()) await nextTurn()
  return store
}

const recordOf = (row: Row): MeetingRecord => ({
  ...emptyDetail(row.id),
  status: row.status,
  source: row.source === 'import' ? 'import' : 'mic',
  startedAt: row.started_at,
  durationSec: row.duration_sec,
  minutesPath: row.minutes_path,
  ...(row.error && { error: row.error }),
})

const bytesBelow = (folder: string): number =>
  readdirSync(folder, { withFileTypes: true }).reduce((sum, entry) => {
    const inside = path.join(folder, entry.name)
    if (entry.isDirectory()) return sum + bytesBelow(inside)
    return entry.isFile() ? sum + statSync(inside).size : sum
  }, 0)
