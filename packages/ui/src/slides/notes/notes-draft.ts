import { cut, type DesignFrame, type FrameEditResult, MAX_SLIDE_NOTES } from '@pelmoria/contract'
import { PageStore } from '../../kit'
import { unsavedEdits } from '../../unsaved'
import { notesOf } from '../source'
import { NOTES_COPY } from './texts'

export const NOTES_DEBOUNCE_MS = 1000

export interface NotesHost {
  /** How the "not saved" message names these notes. */
  label: string
  /** Null when the call failed and the person has been told. */
  onSave(frame: DesignFrame, text: string): Promise<FrameEditResult | null>
  /** Called when unsaved notes meet a conflict after their editor was closed. */
  onLost(notes: string): void
  track(run: Promise<void>): void
}

interface NotesView {
  text: string
  status: 'idle' | 'saving' | 'saved' | 'failed' | 'conflict'
}

const same = (a: string, b: string) => a.trim() === b.trim()
const withNotes = (frame: DesignFrame) => ({ frame, notes: notesOf(frame.html) })

/** One slide's notes while they are typed. It saves after each pause, and never over notes that it has not seen. */
export class NotesDraft extends PageStore<NotesView> {
  /** The saved notes that the person began to edit. */
  private base: string
  private latest: { frame: DesignFrame; notes: string }
  private timer: ReturnType<typeof setTimeout> | undefined
  private saving: Promise<void> | undefined
  private needsSave = false

  constructor(
    frame: DesignFrame,
    private readonly host: () => NotesHost,
  ) {
    const latest = withNotes(frame)
    super({ text: latest.notes, status: 'idle' })
    this.latest = latest
    this.base = latest.notes
  }

  type(text: string): void {
    const status = this.state.status === 'conflict' ? 'conflict' : 'idle'
    this.set({ text: cut(text, MAX_SLIDE_NOTES), status })
    clearTimeout(this.timer)
    this.timer = setTimeout(this.save, NOTES_DEBOUNCE_MS)
  }

  /** Called with each version of the slide that arrives. Its notes are shown unless there is unsaved text. */
  receive(frame: DesignFrame): void {
    if (!this.recordVersion(frame) || !same(this.state.text, this.base)) return
    if (this.state.status === 'failed') this.set({ status: 'saved' })
    this.base = this.latest.notes
    if (!same(this.state.text, this.base)) this.set({ text: this.base })
  }

  /** One write at a time: text typed meanwhile goes with the next pass. */
  readonly save = (): Promise<void> => {
    clearTimeout(this.timer)
    this.needsSave = true
    if (!this.saving) {
      this.saving = this.saveWhileNeeded()
      this.host().track(this.saving)
    }
    return this.saving
  }

  keepMine(): void {
    this.base = this.latest.notes
    this.set({ status: 'idle' })
    this.save()
  }

  /** Replaces the draft by the stored notes, which somebody else has changed. */
  takeTheirs(): void {
    clearTimeout(this.timer)
    this.base = this.latest.notes
    this.set({ text: this.base, status: 'idle' })
  }

  private async saveWhileNeeded() {
    try {
      while (this.needsSave) {
        this.needsSave = false
        await this.saveOnce()
      }
    } finally {
      this.saving = undefined
    }
  }

  private async saveOnce() {
    const sent = this.state.text
    if (same(sent, this.base)) return
    if (!same(this.latest.notes, this.base)) return this.reportConflict()
    this.set({ status: 'saving' })
    let answer = await this.host().onSave(this.latest.frame, sent)
    if (answer?.conflict && answer.frame) {
      this.recordVersion(answer.frame)
      // Somebody has changed the slide, but not its notes: save on top of the new version.
      if (same(this.latest.notes, this.base)) answer = await this.host().onSave(answer.frame, sent)
    }
    if (answer?.frame) this.recordVersion(answer.frame)
    if (!answer) return this.reportFailure()
    if (answer.conflict) return this.reportConflict()
    this.base = sent
    this.set({ status: 'saved' })
  }

  /** Records a version of the slide, unless a newer one is known. Returns whether it did. */
  private recordVersion(frame: DesignFrame): boolean {
    if (frame.updatedAt < this.latest.frame.updatedAt) return false
    if (frame !== this.latest.frame) this.latest = withNotes(frame)
    return true
  }

  private reportConflict() {
    if (this.hasSubscribers) this.set({ status: 'conflict' })
    else this.host().onLost(this.state.text)
  }

  /** The editor shows the failure. Once it has closed, the list of unsaved edits does. */
  private reportFailure() {
    this.set({ status: 'failed' })
    if (this.hasSubscribers) return
    unsavedEdits.add(NOTES_COPY.status.failed, { name: this.host().label, again: this.save })
  }
}
