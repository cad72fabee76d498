import {
  type CommentEdit,
  type DesignEdit,
  type DesignFrame,
  type DesignMessage,
  type EditRecord,
  type FrameEditResult,
  listedSlides,
  type SlideAction,
} from '@pelmoria/contract'
import { useLayoutEffect, useMemo, useRef } from 'react'
import { readBase64 } from '../../attachments/read-file'
import type { Say } from '../../unsaved'
import { errText } from '../err-text'
import type { RemoteDeck } from '../store'
import { DeckWriter, newNameOf } from './deck-writer'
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

/** Every change of the open deck on this PC. */
export const slideWrites = (store: RemoteDeck | undefined, host: () => WritesHost) => {
  /** Set at once, while the host's flag follows with its next render. */
  let renumbering = false
  const say: Say = (text, edit) => host().say(text, edit)
  const writer = store && new DeckWriter(store, say)
  const isIdle = () => !host().busy && !renumbering
  const firstName = () => store?.outline?.slides[0]?.name

  /** Null after a failure, which is shown. */
  const attempt = async <Answer>(call: () => Promise<Answer>): Promise<Answer | null> => {
    try {
      return await call()
    } catch (error) {
      say(errText(error))
      return null
    }
  }

  const step = async (direction: 'undo' | 'redo', slide: string | undefined) => {
    await writer?.elements.settle()
    if (!writer || !isIdle()) return
    const name = slide ?? store.item(host().selected ?? '')?.name ?? firstName()
    if (name) await attempt(() => writer.step(direction, name))
    else say(WRITE_COPY[`${direction}None`])
  }

  /** Runs a change that may rename slides, reads the deck again, and selects the slide that the change names. */
  const changeDeck = async (
    change: (writer: DeckWriter, selected: string | undefined) => Promise<string | undefined>,
  ) => {
    if (!writer || !isIdle()) return
    renumbering = true
    host().setBusy(true)
    await writer.elements.settle()
    const next = await attempt(() => change(writer, host().selected ?? firstName()))
    await store.loadOutline()
    if (next && host().store === store) host().select(next)
    renumbering = false
    host().setBusy(false)
  }

  /** Answers whether it was written, as do `editMany` and `saveComment`. */
  const edit = async (frame: DesignFrame, at: number, change: EditRecord) =>
    (await writer?.elements.write(frame, [{ at, edit: change }])) ?? false

  return {
    edit,
    editMany: async (frame: DesignFrame, edits: DesignEdit[]) =>
      writer !== undefined && isIdle() && writer.elements.write(frame, edits),
    saveComment: (frame: DesignFrame, at: number, comment: CommentEdit) => edit(frame, at, { comment }),
    undo: (name?: string) => step('undo', name),
    redo: (name?: string) => step('redo', name),

    saveNotes: async (frame: DesignFrame, notes: string): Promise<FrameEditResult | null> =>
      writer ? attempt(() => writer.saveNotes(frame, notes)) : null,

    saveOrder: (names: string[]) =>
      changeDeck(async (writer, selected) => {
        const moved = await writer.reorder(listedSlides(names.flatMap((name) => store?.item(name) ?? [])))
        say(WRITE_COPY.sorted)
        return newNameOf(moved, selected)
      }),

    async changeSlides(action: SlideAction): Promise<SlideResult | null> {
      let result: SlideResult | null = null
      await changeDeck(async (writer, selected) => {
        const { next, name, trashed } = await writer.change(action, selected)
        result = { name, trashed }
        return next
      })
      return result
    },

    /** Answers the picture's path inside the deck's folder. */
    async upload(file: File): Promise<string | null> {
      if (!store) return null
      const { client, sessionKey, deck } = store
      return attempt(async () => {
        const picture = { name: file.name, data: await readBase64(file) }
        return (await client.call('slides.addAsset', { sessionKey, deck, ...picture })).src
      })
    },

    /** For a message that is an edit, answers whether it was written. */
    onSlideMessage(frame: DesignFrame, message: DesignMessage): Promise<boolean> | undefined {
      writer?.elements.hear(message)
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
