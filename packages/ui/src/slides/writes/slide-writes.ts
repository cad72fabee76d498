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
import type { Say } from '../../unsaved'
import { errText } from '../err-text'
import type { RemoteDeck } from '../store'
import { slideElements } from './slide-elements'
import { WRITE_COPY } from './texts'

export type EditorMode = 'view' | 'pick' | 'edit'

export interface SlideResult {
  name: string
  /** After a delete: the name by which the slide can be brought back. */
  trashed?: string
}

/** The state of the slides tab that the writes work on. */
export interface WritesHost {
  /** The store of the open deck. */
  store: RemoteDeck | undefined
  selected: string | null | undefined
  mode: EditorMode
  busy: boolean
  setBusy(busy: boolean): void
  select(name: string): void
  say: Say
  /** The page is on a phone or another PC. There, undo and redo block other changes, as reordering always does. */
  isDevice?: boolean
}

export type SlideWrites = ReturnType<typeof slideWrites>

const newNameOf = (moved: SlideMove[], name: string | undefined) =>
  moved.find(({ from }) => from === name)?.to

/**
 * The functions that change the open deck. Each call names the versions it is based on, so that the engine finds
 * conflicts.
 */
export const slideWrites = (store: RemoteDeck | undefined, host: () => WritesHost) => {
  /**
   * Whether a change of the deck is running. Set at once, unlike the host's `busy`, which changes only with its next
   * render.
   */
  let changing = false
  const say: Say = (text, edit) => host().say(text, edit)
  const isDevice = host().isDevice === true
  const elements = store && slideElements(store, say, isDevice)
  const refOf = ({ sessionKey, deck }: RemoteDeck) => ({ sessionKey, deck })
  const idleStore = () => (host().busy || changing ? undefined : store)
  const slidesNow = () => store?.outline?.slides ?? []

  /** Returns null after a failure, which it reports. */
  const attempt = async <Answer>(call: () => Promise<Answer>): Promise<Answer | null> => {
    try {
      return await call()
    } catch (error) {
      say(errText(error))
      return null
    }
  }

  /**
   * Runs a change that may rename slides, reads the deck again, and selects the slide that the change returned. Does
   * nothing while another change runs.
   */
  const changeDeck = async (
    change: (store: RemoteDeck, selected: string | undefined) => Promise<string | undefined>,
  ) => {
    if (!elements || !idleStore()) return
    changing = true
    host().setBusy(true)
    const next = await elements.writer.runAlone(async () => {
      const next = await attempt(() => change(store, host().selected ?? slidesNow()[0]?.name))
      await store.loadOutline()
      return next
    })
    if (next && host().store === store) host().select(next)
    changing = false
    host().setBusy(false)
  }

  const undoOrRedo = async (store: RemoteDeck, direction: 'undo' | 'redo', slide: string | undefined) => {
    const name = slide ?? (store.item(host().selected ?? '') ?? slidesNow()[0])?.name
    if (!name) return say(WRITE_COPY[`${direction}None`])
    const answer = await store.client.call(`slides.${direction}`, { ...refOf(store), name })
    await elements?.show(answer)
    if ('undone' in answer) say(answer.undone ? WRITE_COPY.undone : WRITE_COPY.undoNone)
    else say(answer.redone ? WRITE_COPY.redone : WRITE_COPY.redoNone)
  }

  const step = async (direction: 'undo' | 'redo', slide: string | undefined) => {
    if (isDevice) return changeDeck((store) => undoOrRedo(store, direction, slide).then(() => undefined))
    await elements?.writer.waitForChanges()
    const store = idleStore()
    if (store) await attempt(() => undoOrRedo(store, direction, slide))
  }

  /** Returns whether the change was written, as do `editMany` and `saveComment`. */
  const edit = async (frame: DesignFrame, at: number, change: EditRecord) =>
    (await elements?.writer.write(frame, [{ at, edit: change }])) ?? false

  return {
    edit,
    editMany: async (frame: DesignFrame, edits: DesignEdit[]) =>
      (await elements?.writer.write(frame, edits)) ?? false,
    saveComment: (frame: DesignFrame, at: number, comment: CommentEdit) => edit(frame, at, { comment }),
    undo: (name?: string) => step('undo', name),
    redo: (name?: string) => step('redo', name),

    saveNotes: async (frame: DesignFrame, notes: string): Promise<FrameEditResult | null> =>
      elements ? attempt(() => elements.saveNotes(frame, notes)) : null,

    saveOrder: (names: string[]) =>
      changeDeck(async (store, selected) => {
        const order = listedSlides(names.flatMap((name) => store.item(name) ?? []))
        const { conflict, moved } = await store.client.call('slides.reorder', { ...refOf(store), order })
        if (conflict) throw new Error(WRITE_COPY.sortConflict)
        say(isDevice ? WRITE_COPY.sortedOnDevice : WRITE_COPY.sorted)
        return newNameOf(moved, selected)
      }),

    /**
     * Runs the action and selects the slide that it leads to. Returns null if it failed or another change was running.
     */
    async changeSlides(action: SlideAction): Promise<SlideResult | null> {
      let result: SlideResult | null = null
      await changeDeck(async (store, selected) => {
        const slides = slidesNow()
        const op = slideOpFor(action, store.deck, slides)
        const { conflict, name, trashed, moved } = await store.client.call('slides.slide', {
          ...refOf(store),
          op,
        })
        if (conflict || name === null)
          throw new Error(action.kind === 'restore' ? WRITE_COPY.slideRestoreTaken : WRITE_COPY.slideConflict)
        result = { name, ...(trashed && { trashed }) }
        if (action.kind === 'add' || action.kind === 'duplicate' || action.kind === 'restore') return name
        if (action.kind !== 'delete' || action.name !== selected) return newNameOf(moved, selected)
        const place = slides.findIndex((slide) => slide.name === selected)
        return (slides[place + 1] ?? slides[place - 1])?.name
      })
      return result
    },

    /** Resolves to the picture's path inside the deck's folder. */
    async upload(file: File): Promise<string | null> {
      if (!store) return null
      return attempt(async () => {
        const picture = { name: file.name, data: await readBase64(file) }
        return (await store.client.call('slides.addAsset', { ...refOf(store), ...picture })).src
      })
    },

    /** For an edit, resolves to whether it was written. Undefined for other messages. */
    onSlideMessage(frame: DesignFrame, message: DesignMessage): Promise<boolean> | undefined {
      elements?.writer.handleMessage(message)
      // Save even when edit mode is already off: the press that turned it off also ended the typing.
      if (message.type === 'edit') return edit(frame, message.at, message.edit)
      if (message.type === 'edit-miss' && host().mode === 'edit')
        say(message.text ? WRITE_COPY.editMissText : WRITE_COPY.editMiss)
      return undefined
    },
  }
}

/**
 * The functions that change one deck. They keep that deck: a closing editor still saves its notes and moves when the
 * tab already shows another deck.
 */
export const useSlideWrites = (host: WritesHost): SlideWrites => {
  const latest = useRef(host)
  useLayoutEffect(() => {
    latest.current = host
  })
  return useMemo(() => slideWrites(host.store, () => latest.current), [host.store])
}
