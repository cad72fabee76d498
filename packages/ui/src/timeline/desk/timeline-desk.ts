import {
  checkTimeline,
  type EditResult,
  type EngineClient,
  serializeTimeline,
  type Timeline,
  type TimelineIssue,
  type TimelineSources,
  type WorkFile,
} from '@pelmoria/contract'
import { olderPc } from '../../client/older-pc'
import { PageStore, type Tone } from '../../kit'
import { crashCopies, draftKeyOf, lastWork, unsavedEdits } from '../../unsaved'
import { FileWriter } from '../../work-files/file-writer'
import { checked } from '../edit/clips'
import { isSame } from '../edit/is-same'
import type { ReadTimeline } from '../edit/read-timeline'
import { TL } from '../texts'
import { KnownVersions } from './known-versions'
import { type OthersChange, OthersChanges } from './others-changes'
import { stepBack, stepForward, type UndoSteps, withStep } from './undo-steps'

const NO_SOURCES: TimelineSources = {}
const NONE_LIT: ReadonlySet<string> = new Set()

interface DeskState extends UndoSteps {
  /** As it was last listed. */
  file: WorkFile
  read: ReadTimeline
  /** The latest edit, until the file contains it. */
  local?: Timeline
  /** The timeline as it would be if the current drag ended now. */
  dragged?: Timeline
  /** The engine's check of the file as it was at `updatedAt`. */
  check?: { updatedAt: number; errors: TimelineIssue[]; sources: TimelineSources; missingEmoji: string[] }
  note?: { tone: Tone; text: string }
  aiChange?: OthersChange
  /** The highlighted clips, which were just changed. */
  lit: ReadonlySet<string>
  selected?: string
}

/** Edits that build on one another. The first builds on the file as it was listed. */
interface Series {
  /** The version that the next write may replace. Without it, the first write replaces the newest one. */
  base?: number
  /** The number of unfinished writes. */
  waiting: number
  /** A write has failed, so the later ones are skipped. */
  isBroken?: boolean
}

interface Host {
  client: EngineClient
  sessionKey: string
  /** Lists the files again. */
  reload: () => void
  /** Called when the PC's application is older than this page. */
  onOldPc: () => void
}

/** The newest edit of a closed window, and the version of the file that it may replace. */
interface LeftEdit {
  text: string
  base: number
}

/** The key under which a timeline's unsaved edits are stored. */
const placeOf = ({ client, sessionKey }: Host, name: string) =>
  `${draftKeyOf(client, sessionKey)}:timeline ${name}`

/** Desks whose screen has closed before their last edits were saved, by place. */
const unsavedDesks = new Map<string, TimelineDesk>()

/** One timeline file, with the person's edits. Each edit shows and is saved at once. */
export class TimelineDesk extends PageStore<DeskState> {
  private host: Host
  private readonly place: string
  /**
   * A new one for each series of edits. A writer builds on the version that it wrote last, even if an older copy has
   * replaced the file since.
   */
  private writer = new FileWriter()
  private saving: Promise<void> = Promise.resolve()
  private series: Series = { waiting: 0 }
  private isClosed = false
  /** Set while the engine checks the file; `again` if it must check once more afterwards. */
  private runningCheck: { again: boolean } | undefined
  private readonly versions: KnownVersions
  private readonly others = new OthersChanges()

  constructor(host: Host, file: WorkFile) {
    const versions = new KnownVersions()
    super({ file, read: versions.read(file.text), lit: NONE_LIT, undo: [], redo: [] })
    this.versions = versions
    this.host = host
    this.place = placeOf(host, file.name)
    this.recordNewVersion()
  }

  /** Returns the desk of an earlier screen while its edits are still being saved, else a new one. */
  static forFile(host: Host, file: WorkFile): TimelineDesk {
    const desk = unsavedDesks.get(placeOf(host, file.name)) ?? new TimelineDesk(host, file)
    desk.host = host
    return desk
  }

  /**
   * Called when the editor appears. Saves what a closed window has left unsaved, and returns the cleanup for the
   * editor's end.
   */
  open(): () => void {
    this.isClosed = false
    // If the last save of an earlier editor is still running, this desk already has the edits, and nothing is restored.
    if (unsavedDesks.get(this.place) === this) this.forgetCopy()
    else this.restore()
    return () => {
      this.isClosed = true
      lastWork.add(this.finish())
    }
  }

  /** Saves the last edits after the editor has closed. If the window closes first, the next one restores them. */
  private async finish(): Promise<void> {
    const last = this.saving
    const { local } = this.state
    const { base, waiting } = this.series
    if (!local || base === undefined || waiting === 0) return last
    unsavedDesks.set(this.place, this)
    crashCopies.put(this.place, { text: this.versions.textOf(local), base } satisfies LeftEdit)
    const release = crashCopies.hold(this.place)
    await last
    release()
    if (this.isClosed && this.saving === last) this.forgetCopy()
  }

  private forgetCopy(): void {
    unsavedDesks.delete(this.place)
    crashCopies.put(this.place, undefined)
  }

  /** Restores and saves the unsaved edit of a closed window. */
  private async restore(): Promise<void> {
    if ((await crashCopies.isHeld(this.place)) || this.isClosed) return
    const left = crashCopies.take<LeftEdit>(this.place)
    if (!left || left.text === this.state.file.text) return
    const { shown } = this.versions.read(left.text)
    if (!shown || !this.base) return
    // The person has already made a new edit here, which stays. The edit of the closed window becomes an undo step.
    if (this.state.local) return this.rollBack(shown, { waiting: 0 }, TL.conflict)
    this.set(withStep(this.state, this.base))
    this.save(shown, left.base)
  }

  /** The version that the next edit changes. */
  get base(): Timeline | null {
    return this.state.local ?? this.state.read.shown
  }

  get shown(): Timeline | null {
    return this.state.dragged ?? this.base
  }

  get sources(): TimelineSources {
    return this.state.check?.sources ?? NO_SOURCES
  }

  /** The emoji that the exported film will lack. */
  get missingEmoji(): readonly string[] {
    return this.state.check?.missingEmoji ?? []
  }

  /**
   * Whether the PC's application is too old for the timeline's format version: its check rejects the version, and this
   * page's check accepts it.
   */
  get pcTooOld(): boolean {
    const { read, check } = this.state
    const refuses = (errors: TimelineIssue[] = []) => errors.some(({ where }) => where === 'version')
    return refuses(check?.errors) && !refuses(read.check.errors)
  }

  /** The errors that the page finds itself, and for a saved file also those from the engine's check. */
  get errors(): TimelineIssue[] {
    const { local, read, check, file } = this.state
    if (local) return this.versions.checkOf(local).errors
    const isCheckCurrent = check?.updatedAt === file.updatedAt && !this.pcTooOld
    const known = new Map<string, TimelineIssue>()
    for (const issue of [...read.check.errors, ...(isCheckCurrent ? check.errors : [])]) {
      const key = `${issue.where}\n${issue.message}`
      if (!known.has(key)) known.set(key, issue)
    }
    return [...known.values()]
  }

  /** Handles a new listing of the file. */
  updateFile(file: WorkFile): void {
    const old = this.state.file
    if (file.updatedAt === old.updatedAt && file.text === old.text) {
      // The list was reloaded after a turn of the agent, which may have created a missing medium.
      if (Object.values(this.sources).some(({ kind }) => kind === null)) this.requestCheck()
      return
    }
    this.set({ file, read: file.text === old.text ? this.state.read : this.versions.read(file.text) })
    this.recordNewVersion()
    this.requestCheck()
  }

  /** Asks the engine to check the file and its media. One request at a time, since the engine reads every medium. */
  async requestCheck(): Promise<void> {
    if (this.runningCheck) {
      this.runningCheck.again = true
      return
    }
    do {
      this.runningCheck = { again: false }
      await this.check()
    } while (this.runningCheck.again)
    this.runningCheck = undefined
  }

  private async check(): Promise<void> {
    const { client, sessionKey, onOldPc } = this.host
    const { name, updatedAt } = this.state.file
    try {
      const { errors, warnings, sources } = await client.call('timeline.check', { sessionKey, name })
      if (this.state.file.updatedAt !== updatedAt) return
      const missingEmoji = [...new Set(warnings.flatMap(({ emoji = [] }) => emoji))]
      this.set({ check: { updatedAt, errors, sources, missingEmoji } })
    } catch (error) {
      if (olderPc(error)) onOldPc() // Without the engine's check, the page's own has to do.
    }
  }

  /** Starts a new undo step for the agent's changes. */
  beginTurn(): void {
    this.others.endSeries()
  }

  /** Resolves once every edit so far is in the file, or has been rolled back. */
  saved(): Promise<unknown> {
    return this.saving
  }

  select = (selected: string | undefined): void => this.set({ selected })

  preview = (dragged: Timeline | undefined): void => {
    if (dragged !== this.state.dragged) this.set({ dragged })
  }

  say = (text: string | undefined, tone: Tone = 'done'): void =>
    this.set({ note: text ? { text, tone } : undefined })

  fail = (error: unknown): void => {
    if (olderPc(error)) this.host.onOldPc()
    else this.say((error as Error).message, 'failed')
  }

  clearHighlights = (): void => this.set({ lit: NONE_LIT })

  /** Applies an edit of `base`, unless it breaks a rule. */
  apply = (edit: EditResult): boolean => {
    const { base, sources } = this
    this.preview(undefined)
    // The file may have changed, and become faulty, during a drag.
    if (this.errors.length > 0) {
      this.say(TL.fixFirst, 'failed')
      return false
    }
    const result = checked(edit, (timeline) =>
      this.versions.addCheck(timeline, checkTimeline(timeline, { sources })),
    )
    if (!result.ok) {
      this.say(result.why, 'failed')
      return false
    }
    if (!base) return false
    this.say(result.note, 'quiet')
    // A drag that ends where it began adds no undo step.
    if (isSame(result.timeline, base)) return true
    const { aiChange } = this.state
    this.set({ ...withStep(this.state, base), aiChange: aiChange && { clips: aiChange.clips } })
    this.save(result.timeline)
    return true
  }

  undo = (): void => this.step(stepBack)

  redo = (): void => this.step(stepForward)

  private step(stepHistory: typeof stepBack): void {
    const step = this.base && stepHistory(this.state, this.base)
    if (!step) return
    this.set({ ...step.steps, note: undefined })
    this.save(step.timeline)
  }

  /** Reverts the last change by someone else. */
  revert = (): void => {
    const { aiChange } = this.state
    if (!aiChange?.before || !this.base) return
    this.set({ ...withStep(this.state, this.base), aiChange: undefined })
    this.say(TL.reverted)
    this.save(aiChange.before)
  }

  /** `base` is the file version that this edit may replace. Only the first edit of a series needs it. */
  private save(timeline: Timeline, base = this.state.file.updatedAt): void {
    this.others.endSeries()
    if (!this.state.local) {
      this.series = { base, waiting: 0 }
      this.writer = new FileWriter()
    }
    this.set({ local: timeline })
    this.saving = this.saveIn(this.series, timeline)
  }

  private async saveIn(series: Series, timeline: Timeline): Promise<void> {
    series.waiting += 1
    try {
      const updatedAt = await this.write(timeline, series)
      // Record our version now: someone else may write before the next listing, and only the difference is their
      // change.
      if (updatedAt > this.state.file.updatedAt) this.others.record(timeline)
    } catch (error) {
      this.rollBack(timeline, series, (error as Error).message)
    }
    series.waiting -= 1
    this.dropSavedEdit()
    this.host.reload()
  }

  /** Saves a version, unless someone else has changed the one before it. Returns the file's new modification time. */
  private async write(timeline: Timeline, series: Series): Promise<number> {
    const { client, sessionKey } = this.host
    const latest = this.state.file
    const place = { client, sessionKey, kind: 'timeline', name: latest.name } as const
    const file = await this.writer.write(place, latest, async (_, updatedAt) => {
      await new Promise((resolve) => setTimeout(resolve)) // Let the page render the edit first.
      series.base ??= updatedAt
      return series.isBroken || updatedAt !== series.base ? null : this.versions.recordWrite(timeline)
    })
    if (!file) throw new Error(TL.conflict)
    series.base = file.updatedAt
    return file.updatedAt
  }

  /** Removes an edit that could not be saved. One undo brings it back. */
  private rollBack(timeline: Timeline, series: Series, why: string): void {
    const { undo, local } = this.state
    const top = undo.at(-1)
    const isLatestUndoStep = top && serializeTimeline(top) === serializeTimeline(timeline)
    this.set({
      ...(isLatestUndoStep ? { redo: [] } : withStep(this.state, timeline)),
      // Keep the local edit if the person has begun a new series of edits since, on a newer file.
      local: series === this.series ? undefined : local,
    })
    if (series.isBroken) return
    series.isBroken = true
    if (this.isClosed) unsavedEdits.add(why, { name: this.state.file.name, again: this.saveAgain })
    else this.say(why, 'failed')
  }

  /**
   * Writes the newest rolled-back edit, which is now the last undo step, unless someone else has written since the last
   * attempt.
   */
  private readonly saveAgain = async (): Promise<void> => {
    const timeline = this.state.undo.at(-1)
    if (timeline) await this.write(timeline, { waiting: 0 })
  }

  /** Drops the local edit once the file contains it. */
  private dropSavedEdit(): void {
    const { local, file } = this.state
    const { base = 0, waiting } = this.series
    if (local && waiting === 0 && file.updatedAt >= base) this.set({ local: undefined })
  }

  /**
   * Records the file's new version. If someone else wrote it, drops the local edit and shows the person what has
   * changed.
   */
  private recordNewVersion(): void {
    const { file, read, aiChange } = this.state
    const isOwn = this.versions.isOwn(file.text)
    if (!isOwn) this.preview(undefined)
    if (read.shown) {
      const { before, isNew } = this.others.record(read.shown)
      if (isNew && !isOwn) {
        this.set({ local: undefined, ...(before && this.others.add(before, read.shown, aiChange)) })
      }
    }
    this.dropSavedEdit()
  }
}
