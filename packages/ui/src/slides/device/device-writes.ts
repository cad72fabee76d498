import {
  type DesignEdit,
  type DesignFrame,
  type EditRecord,
  type FrameEditResult,
  listedSlides,
  type SlideAction,
  type SlideMove,
  slideOpFor,
} from '@pelmoria/contract'
import { isLinkDown } from '../../client/link-down'
import { type Say, type UnsavedEdit, unsavedEdits } from '../../unsaved'
import { errText } from '../err-text'
import { mapSelection } from '../source'
import { type RemoteDeck, readFrames } from '../store'
import { RenameTrail, WRITE_COPY } from '../writes'
import { TOUCH_COPY } from './texts'

interface SlideOutcome {
  /** The slide to show next. */
  show?: string
  /** After a delete: the name by which the slide can be brought back. */
  trashed?: string
}

/**
 * Every change that a device makes to a deck, one at a time and each followed by a new outline. A change that comes
 * while another runs is dropped, except for words: those wait. No method fails; it says why and gives nothing.
 */
export class DeviceWrites {
  private running: Promise<unknown> | undefined
  private savingNotes: Promise<unknown> | undefined
  /** The renames of the running write. Each write has a list of its own, for those that wait for it. */
  private moved: SlideMove[] = []

  constructor(
    private readonly store: RemoteDeck,
    private readonly say: Say,
    private readonly onBusy: (busy: boolean) => void,
  ) {}

  /** A text or a comment. Answers whether it was written. */
  async edit(frame: DesignFrame, at: number, edit: EditRecord): Promise<boolean> {
    const waited = Boolean(this.running ?? this.savingNotes)
    let { name } = frame
    while (this.running || this.savingNotes) {
      const { running, moved } = this
      await (running ?? this.savingNotes)
      if (running) name = moved.find(({ from }) => from === name)?.to ?? name
    }
    const written = await this.guarded(
      async () => {
        const target = waited ? await this.carriedOver(frame, name, at, edit) : { frame, at }
        return this.isWritten(target ? await this.send(target.frame, target.at, edit) : { conflict: true })
      },
      this.unsaved(() => this.send(frame, at, edit)),
      'text' in edit,
    )
    return written ?? false
  }

  /** Moves, sizes, styles and pictures. Answers whether they were written. */
  async batch(frame: DesignFrame, edits: DesignEdit[]): Promise<boolean> {
    const write = () => this.store.client.call('slides.batch', { ...this.versionOf(frame), edits })
    const written = await this.guarded(async () => this.isWritten(await write()), this.unsaved(write), true)
    return written ?? false
  }

  /** Saves also while another write runs. A conflict is the notes editor's to handle, unless the slide was renamed. */
  notes(frame: DesignFrame, notes: string): Promise<FrameEditResult | null> {
    const trail = RenameTrail.of(this.store)
    const write = async (to: DesignFrame): Promise<FrameEditResult> => {
      const { conflict } = await this.send(to, 0, { notes })
      // A device gets no page in the answer.
      const now = await this.read(to.name).catch(() => undefined)
      if (now && !conflict) this.store.put(now)
      await this.store.loadOutline()
      return { frame: now ?? null, conflict }
    }
    const saving = this.attempt(() => trail.follow(frame, write)).finally(() => {
      if (this.savingNotes === saving) this.savingNotes = undefined
    })
    this.savingNotes = saving
    return saving
  }

  async undo(name: string): Promise<void> {
    await this.guarded(async () => {
      const { undone } = await this.store.client.call('slides.undo', { ...this.ref, name })
      this.say(undone ? WRITE_COPY.undone : WRITE_COPY.undoNone)
    })
  }

  async redo(name: string): Promise<void> {
    await this.guarded(async () => {
      const { redone } = await this.store.client.call('slides.redo', { ...this.ref, name })
      this.say(redone ? WRITE_COPY.redone : WRITE_COPY.redoNone)
    })
  }

  slide(action: SlideAction): Promise<SlideOutcome | null> {
    return this.guarded(async () => {
      const { slides } = this
      const op = slideOpFor(action, this.store.deck, slides)
      const { conflict, name, trashed, moved } = await this.store.client.call('slides.slide', {
        ...this.ref,
        op,
      })
      if (conflict || name === null)
        throw new Error(action.kind === 'restore' ? WRITE_COPY.slideRestoreTaken : WRITE_COPY.slideConflict)
      this.moved.push(...moved)
      if (action.kind === 'hide' || action.kind === 'transition') return {}
      if (action.kind !== 'delete') return { show: name }
      const place = slides.findIndex((slide) => slide.name === action.name)
      return { show: (slides[place + 1] ?? slides[place - 1])?.name, trashed }
    })
  }

  /** Swaps a slide with its neighbour, and gives its new name. */
  async move(name: string, by: -1 | 1): Promise<string | null> {
    const listed = listedSlides(this.slides)
    const place = listed.findIndex((slide) => slide.name === name)
    const [slide, neighbour] = [listed[place], listed[place + by]]
    if (!slide || !neighbour) return null
    const order = listed.with(place, neighbour).with(place + by, slide)
    return this.guarded(async () => {
      const { conflict, moved } = await this.store.client.call('slides.reorder', { ...this.ref, order })
      if (conflict) throw new Error(WRITE_COPY.sortConflict)
      this.moved.push(...moved)
      this.say(TOUCH_COPY.sorted)
      return moved.find(({ from }) => from === name)?.to ?? name
    })
  }

  private get ref() {
    return { sessionKey: this.store.sessionKey, deck: this.store.deck }
  }

  private get slides() {
    return this.store.outline?.slides ?? []
  }

  private versionOf({ name, updatedAt }: DesignFrame) {
    return { ...this.ref, name, base: updatedAt }
  }

  private send(frame: DesignFrame, at: number, edit: EditRecord) {
    return this.store.client.call('slides.edit', { ...this.versionOf(frame), at, edit })
  }

  private async read(name: string) {
    const { client, sessionKey, deck } = this.store
    return (await readFrames(client, sessionKey, deck, [name])).frames[0]
  }

  /** The slide as it is now under `name`, and the same element in it. None when either is gone. */
  private async carriedOver(before: DesignFrame, name: string, at: number, edit: EditRecord) {
    const frame = await this.read(name)
    if (!frame) return undefined
    const onElement = 'text' in edit || ('comment' in edit && Object.keys(edit.comment).join() === 'text')
    const [now] = onElement ? mapSelection(before.html, frame.html, [at]) : [at]
    return now === undefined ? undefined : { frame, at: now }
  }

  private isWritten({ conflict }: Pick<FrameEditResult, 'conflict'>) {
    if (conflict) this.say(WRITE_COPY.editConflict, { name: this.store.deck })
    return !conflict
  }

  private unsaved(write: () => Promise<Pick<FrameEditResult, 'conflict'>>): UnsavedEdit {
    const again = async () => {
      if ((await write()).conflict) throw new Error(WRITE_COPY.editConflict)
    }
    return { name: this.store.deck, again }
  }

  /** `isDropped`: after a failure the slide is drawn without the edit, which can be saved once a lost line is back. */
  private attempt<Result>(
    work: () => Promise<Result>,
    edit?: UnsavedEdit,
    isDropped?: boolean,
  ): Promise<Result | null> {
    return work().catch((error) => {
      if (edit && isDropped && isLinkDown(error)) unsavedEdits.add(errText(error), edit)
      else this.say(errText(error), edit)
      return null
    })
  }

  private async guarded<Result>(
    work: () => Promise<Result>,
    edit?: UnsavedEdit,
    isDropped?: boolean,
  ): Promise<Result | null> {
    if (this.running) return null
    this.moved = []
    this.onBusy(true)
    const run = this.attempt(work, edit, isDropped).then(async (result) => {
      await this.store.loadOutline()
      this.running = undefined
      this.onBusy(false)
      return result
    })
    this.running = run
    return run
  }
}
