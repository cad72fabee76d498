import {
  type DesignEdit,
  type DesignFrame,
  type FrameEditResult,
  type ListedSlide,
  type SlideAction,
  type SlideMove,
  slideOpFor,
} from '@pelmoria/contract'
import { ElementWriter } from '../../design/frame'
import type { Say } from '../../unsaved'
import { type RemoteDeck, readFrames } from '../store'
import { RenameTrail } from './rename-trail'
import { WRITE_COPY } from './texts'

/** The only edits that the engine takes from a device one by one. It takes the others only as a batch. */
const WORDS = ['text', 'notes', 'comment']

export const newNameOf = (moved: SlideMove[], name: string | null | undefined): string | undefined =>
  moved.find(({ from }) => from === name)?.to

/** The changes of a deck. Each names the versions that it was made from; what fails has changed nothing. */
export class DeckWriter {
  readonly elements: ElementWriter
  private readonly trail: RenameTrail

  constructor(
    private readonly store: RemoteDeck,
    private readonly say: Say,
    private readonly isDevice = false,
  ) {
    this.trail = RenameTrail.of(store)
    this.elements = new ElementWriter({
      ownSteps: store.ownSteps,
      newest: (name) => store.frames().find((frame) => frame.name === name),
      save: (page, edits) => this.saveElements(page, edits),
      nameOf: () => store.deck,
      say,
      conflict: WRITE_COPY.editConflict,
    })
  }

  /** A conflict is the notes editor's to handle, unless the slide was only renamed. */
  saveNotes(page: DesignFrame, notes: string): Promise<FrameEditResult> {
    const edits = [{ at: 0, edit: { notes } }]
    return this.elements.run(this.trail.follow(page, (to) => this.save(to, edits)))
  }

  async step(direction: 'undo' | 'redo', name: string): Promise<void> {
    const answer = await this.store.client.call(`slides.${direction}`, { ...this.ref, name })
    await this.show(answer)
    if ('undone' in answer) this.say(answer.undone ? WRITE_COPY.undone : WRITE_COPY.undoNone)
    else this.say(answer.redone ? WRITE_COPY.redone : WRITE_COPY.redoNone)
  }

  async reorder(order: ListedSlide[]): Promise<SlideMove[]> {
    const { conflict, moved } = await this.store.client.call('slides.reorder', { ...this.ref, order })
    if (conflict) throw new Error(WRITE_COPY.sortConflict)
    return moved
  }

  /** `next` is the slide to show then, if that is another one than `selected`. */
  async change(action: SlideAction, selected: string | null | undefined) {
    const slides = this.store.outline?.slides ?? []
    const op = slideOpFor(action, this.store.deck, slides)
    const { conflict, name, trashed, moved } = await this.store.client.call('slides.slide', {
      ...this.ref,
      op,
    })
    if (conflict || name === null)
      throw new Error(action.kind === 'restore' ? WRITE_COPY.slideRestoreTaken : WRITE_COPY.slideConflict)
    const nextOf = () => {
      if (action.kind === 'add' || action.kind === 'duplicate' || action.kind === 'restore') return name
      if (action.kind !== 'delete' || action.name !== selected) return newNameOf(moved, selected)
      const place = slides.findIndex((slide) => slide.name === selected)
      return (slides[place + 1] ?? slides[place - 1])?.name
    }
    return { name, moved, next: nextOf(), ...(trashed && { trashed }) }
  }

  private get ref() {
    return { sessionKey: this.store.sessionKey, deck: this.store.deck }
  }

  private async saveElements(page: DesignFrame, edits: DesignEdit[]): Promise<FrameEditResult> {
    const answer = await this.trail.follow(page, (to) => this.save(to, edits))
    const isOther = answer.frame?.html !== page.html && this.trail.candidates(page).length > 0
    return answer.conflict && isOther ? { ...answer, frame: null } : answer
  }

  private async save({ name, updatedAt: base }: DesignFrame, edits: DesignEdit[]): Promise<FrameEditResult> {
    const { client } = this.store
    const slide = { ...this.ref, name, base }
    const [first] = edits
    const isSingle =
      first && edits.length === 1 && (!this.isDevice || WORDS.some((kind) => kind in first.edit))
    const answer = isSingle
      ? await client.call('slides.edit', { ...slide, ...first })
      : await client.call('slides.batch', { ...slide, edits })
    return { ...answer, frame: await this.show(answer, base) }
  }

  /** Shows the slide of an answer. `base` is the time of the version that was changed. */
  private async show({ frame, conflict }: FrameEditResult, base?: number): Promise<DesignFrame | null> {
    // A conflict may be a renumbering, which shows only in the whole outline.
    if (conflict) await this.store.loadOutline()
    // A device gets no page in the answer.
    const now = frame?.html === '' ? await this.read(frame.name) : frame
    if (now) this.store.put(now, conflict || now.updatedAt !== frame?.updatedAt ? undefined : base)
    return now ?? null
  }

  private async read(name: string): Promise<DesignFrame | undefined> {
    const { client, sessionKey, deck } = this.store
    // What was written is written, also when its page cannot be read at once.
    const answer = await readFrames(client, sessionKey, deck, [name]).catch(() => undefined)
    return answer?.frames[0]
  }
}
