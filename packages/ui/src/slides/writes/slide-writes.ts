import {
  type CommentEdit,
  type DesignEdit,
  type DesignFrame,
  type DesignMessage,
  type EditRecord,
  type FrameEditResult,
  listedSlides,
  type SlideAction,
  type SlideMove,
  slideOpFor,
} from '@pelmoria/contract'
import { useLayoutEffect, useMemo, useRef } from 'react'
import { readBase64 } from '../../attachments/read-file'
import { EditTurns, wordsOn } from '../../design/frame'
import type { Say, UnsavedEdit } from '../../unsaved'
import { errText } from '../err-text'
import type { RemoteDeck } from '../store'
import { RenameTrail } from './rename-trail'
import { WRITE_COPY } from './texts'

export type EditorMode = 'view' | 'pick' | 'edit'

export interface SlideResult {
  name: string
  /** After a delete: the name by which the slide can be brought back. */
  trashed?: string
}

/** The state of the slides tab that the writes work on. */
export interface WritesHost {
  /** Of the open deck. */
  store: RemoteDeck | undefined
  selected: string | null | undefined
  mode: EditorMode
  busy: boolean
  setBusy(busy: boolean): void
  select(name: string): void
  say: Say
}

type SlideWrites = ReturnType<typeof slideWrites>

const refOf = ({ sessionKey, deck }: RemoteDeck) => ({ sessionKey, deck })
const heldOf = (store: RemoteDeck) => store.outline?.slides ?? []
const renamed = (moved: SlideMove[], name: WritesHost['selected']) =>
  moved.find(({ from }) => from === name)?.to

/** Every change of the open deck on this PC. Each names the version it was made from; a conflict is told, not retried. */
export const slideWrites = (store: RemoteDeck | undefined, host: () => WritesHost) => {
  /** Set at once, while the host's flag follows with its next render. */
  let renumbering = false
  const turns = new EditTurns()
  const idleStore = () => (host().busy || renumbering ? undefined : store)
  const say: Say = (text, edit) => host().say(text, edit)

  /** Null after a failure, which is shown. */
  const attempt = async <Answer>(call: () => Promise<Answer>, edit?: UnsavedEdit): Promise<Answer | null> => {
    try {
      return await call()
    } catch (error) {
      say(errText(error), edit)
      return null
    }
  }

  const takeFrame = async <Answer extends FrameEditResult>(
    store: RemoteDeck,
    call: Promise<Answer>,
    base?: number,
  ) => {
    const answer = await call
    // A conflict may be a renumbering, which shows only in the whole outline.
    if (answer.conflict) await store.loadOutline()
    if (answer.frame) store.put(answer.frame, answer.conflict ? undefined : base)
    return answer
  }

  const send = (store: RemoteDeck, { name, updatedAt }: DesignFrame, edits: DesignEdit[]) => {
    const slide = { ...refOf(store), name, base: updatedAt }
    const [first] = edits
    const answer =
      first && edits.length === 1
        ? store.client.call('slides.edit', { ...slide, ...first })
        : store.client.call('slides.batch', { ...slide, edits })
    return turns.run(takeFrame(store, answer, updatedAt))
  }

  /** Answers whether it was written; null after a failure. */
  const write = async (
    store: RemoteDeck,
    page: DesignFrame,
    changes: DesignEdit[],
  ): Promise<boolean | null> => {
    // One that overtook the answer to the last change would meet a conflict.
    while (turns.running) await turns.running
    const newest = store.frames().find(({ name }) => name === page.name)
    const { frame, edits } = store.ownSteps.carry(page, changes, newest)
    const name = store.deck
    const trail = RenameTrail.of(store)
    const slide = trail.slideOf(frame)
    const again = async () => {
      if ((await send(store, frame, edits)).conflict) throw new Error(WRITE_COPY.editConflict)
    }
    const answer = await attempt(() => send(store, frame, edits), { name, again })
    if (!answer?.conflict) return answer && true
    const renamed = await trail.find(frame).catch(() => undefined) // It is a conflict then.
    if (renamed) return write(store, renamed, edits)
    const newer = trail.candidates(frame).length > 0 ? null : answer.frame
    const words = newer && trail.slideOf(newer) === slide && wordsOn(newer, frame, edits)
    if (words) return write(store, newer, words)
    say(WRITE_COPY.editConflict, { name })
    return false
  }

  const editElements = async (store: RemoteDeck | undefined, frame: DesignFrame, edits: DesignEdit[]) => {
    if (!store) return false
    const written = await write(store, frame, edits)
    if (written === null) await store.loadOutline()
    return written ?? false
  }

  const step = async (direction: 'undo' | 'redo', slide: string | undefined) => {
    await turns.settle()
    const store = idleStore()
    if (!store) return
    const nothing = WRITE_COPY[`${direction}None`]
    const name = slide ?? (store.item(host().selected ?? '') ?? heldOf(store)[0])?.name
    if (!name) return say(nothing)
    const call = store.client.call(`slides.${direction}`, { ...refOf(store), name })
    const answer = await attempt(() => takeFrame(store, call))
    if (!answer) return
    if ('undone' in answer) say(answer.undone ? WRITE_COPY.undone : nothing)
    else say(answer.redone ? WRITE_COPY.redone : nothing)
  }

  /** Runs a change that may rename slides, reads the deck again, and selects the slide that the change names. */
  const changeDeck = async (change: (store: RemoteDeck) => Promise<string | undefined>) => {
    const store = idleStore()
    if (!store) return
    renumbering = true
    host().setBusy(true)
    await turns.settle()
    const next = await attempt(() => change(store))
    await store.loadOutline()
    if (next && host().store === store) host().select(next)
    renumbering = false
    host().setBusy(false)
  }

  /** Answers whether it was written, as do `editMany` and `saveComment`. */
  const edit = (frame: DesignFrame, at: number, change: EditRecord) =>
    editElements(store, frame, [{ at, edit: change }])

  return {
    edit,
    editMany: (frame: DesignFrame, edits: DesignEdit[]) => editElements(idleStore(), frame, edits),
    undo: (name?: string) => step('undo', name),
    redo: (name?: string) => step('redo', name),

    /** A conflict is the notes editor's to handle, unless the slide has only been renamed. */
    async saveNotes(frame: DesignFrame, notes: string): Promise<FrameEditResult | null> {
      if (!store) return null
      const write = (to: DesignFrame) => send(store, to, [{ at: 0, edit: { notes } }])
      return attempt(() => RenameTrail.of(store).follow(frame, write))
    },

    async saveComment(frame: DesignFrame, at: number, comment: CommentEdit): Promise<boolean> {
      return Boolean(store && (await write(store, frame, [{ at, edit: { comment } }])))
    },

    saveOrder: (names: string[]) =>
      changeDeck(async (store) => {
        const selected = host().selected ?? heldOf(store)[0]?.name
        const order = listedSlides(names.flatMap((name) => store.item(name) ?? []))
        const { conflict, moved } = await store.client.call('slides.reorder', { ...refOf(store), order })
        say(conflict ? WRITE_COPY.sortConflict : WRITE_COPY.sorted)
        return renamed(moved, selected)
      }),

    async changeSlides(action: SlideAction): Promise<SlideResult | null> {
      let result: SlideResult | null = null
      await changeDeck(async (store) => {
        const held = heldOf(store)
        const selected = host().selected ?? held[0]?.name
        const op = slideOpFor(action, store.deck, held)
        const { conflict, name, trashed, moved } = await store.client.call('slides.slide', {
          ...refOf(store),
          op,
        })
        if (conflict || name === null) {
          say(action.kind === 'restore' ? WRITE_COPY.slideRestoreTaken : WRITE_COPY.slideConflict)
          return undefined
        }
        result = { name, ...(trashed && { trashed }) }
        if (action.kind === 'add' || action.kind === 'duplicate' || action.kind === 'restore') return name
        if (action.kind !== 'delete' || action.name !== selected) return renamed(moved, selected)
        const place = held.findIndex((slide) => slide.name === selected)
        return (held[place + 1] ?? held[place - 1])?.name
      })
      return result
    },

    /** Answers the picture's path inside the deck's folder. */
    async upload(file: File): Promise<string | null> {
      if (!store) return null
      return attempt(async () => {
        const picture = { name: file.name, data: await readBase64(file) }
        return (await store.client.call('slides.addAsset', { ...refOf(store), ...picture })).src
      })
    },

    /** For a message that is an edit, answers whether it was written. */
    onSlideMessage(frame: DesignFrame, message: DesignMessage): Promise<boolean> | undefined {
      turns.hear(message)
      // Also after edit mode was left: the press that leaves it ends the typing.
      if (message.type === 'edit') return edit(frame, message.at, message.edit)
      if (message.type === 'edit-miss' && host().mode === 'edit')
        say(message.text ? WRITE_COPY.editMissText : WRITE_COPY.editMiss)
      return undefined
    },
  }
}

/**
 * The writes of one deck. They stay with it: an editor saves its last notes and moves as it goes away, when the tab
 * already has another deck or none.
 */
export const useSlideWrites = (host: WritesHost): SlideWrites => {
  const latest = useRef(host)
  useLayoutEffect(() => {
    latest.current = host
  })
  return useMemo(() => slideWrites(host.store, () => latest.current), [host.store])
}
