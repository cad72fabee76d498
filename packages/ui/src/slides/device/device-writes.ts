import {
  type DesignEdit,
  type DesignFrame,
  type EditRecord,
  type FrameEditResult,
  listedSlides,
  type SlideAction,
  type SlideMove,
} from '@pelmoria/contract'
import type { Say } from '../../unsaved'
import { errText } from '../err-text'
import type { RemoteDeck } from '../store'
import { DeckWriter, newNameOf } from '../writes'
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
  private readonly writer: DeckWriter
  private running: Promise<unknown> | undefined
  /** The renames of the running write. Each write has a list of its own, for those that wait for it. */
  private moved: SlideMove[] = []

  constructor(
    private readonly store: RemoteDeck,
    private readonly say: Say,
    private readonly onBusy: (busy: boolean) => void,
  ) {
    this.writer = new DeckWriter(store, say, true)
  }

  /** A text or a comment. Answers whether it was written. */
  async edit(frame: DesignFrame, at: number, edit: EditRecord): Promise<boolean> {
    let { name } = frame
    while (this.running) {
      const { running, moved } = this
      await running
      name = newNameOf(moved, name) ?? name
    }
    return this.batch({ ...frame, name }, [{ at, edit }])
  }

  /** Moves, sizes, styles and pictures. Answers whether they were written. */
  async batch(frame: DesignFrame, edits: DesignEdit[]): Promise<boolean> {
    return (await this.guarded(() => this.writer.elements.write(frame, edits))) ?? false
  }

  /** Saves also while another write runs. A conflict is the notes editor's to handle, unless the slide was renamed. */
  async notes(frame: DesignFrame, notes: string): Promise<FrameEditResult | null> {
    const answer = await this.attempt(() => this.writer.saveNotes(frame, notes))
    await this.store.loadOutline()
    return answer
  }

  async undo(name: string): Promise<void> {
    await this.guarded(() => this.writer.step('undo', name))
  }

  async redo(name: string): Promise<void> {
    await this.guarded(() => this.writer.step('redo', name))
  }

  slide(action: SlideAction): Promise<SlideOutcome | null> {
    return this.guarded(async () => {
      const current = 'name' in action ? action.name : undefined
      const { moved, next, trashed } = await this.writer.change(action, current)
      this.moved.push(...moved)
      return { show: next, trashed }
    })
  }

  /** Swaps a slide with its neighbour, and gives its new name. */
  async move(name: string, by: -1 | 1): Promise<string | null> {
    const listed = listedSlides(this.store.outline?.slides ?? [])
    const place = listed.findIndex((slide) => slide.name === name)
    const [slide, neighbour] = [listed[place], listed[place + by]]
    if (!slide || !neighbour) return null
    return this.guarded(async () => {
      const moved = await this.writer.reorder(listed.with(place, neighbour).with(place + by, slide))
      this.moved.push(...moved)
      this.say(TOUCH_COPY.sorted)
      return newNameOf(moved, name) ?? name
    })
  }

  private async attempt<Result>(work: () => Promise<Result>): Promise<Result | null> {
    try {
      return await work()
    } catch (error) {
      this.say(errText(error))
      return null
    }
  }

  private async guarded<Result>(work: () => Promise<Result>): Promise<Result | null> {
    if (this.running) return null
    this.moved = []
    this.onBusy(true)
    const run = this.attempt(work).then(async (result) => {
      await this.store.loadOutline()
      this.running = undefined
      this.onBusy(false)
      return result
    })
    this.running = run
    return run
  }
}
