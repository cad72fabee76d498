import type { DesignEdit, DesignFrame, FrameEditResult } from '@pelmoria/contract'
import { ElementWriter } from '../../design/frame'
import type { Say } from '../../unsaved'
import { type RemoteDeck, readFrames } from '../store'
import { RenameTrail } from './rename-trail'
import { WRITE_COPY } from './texts'

/** The only edits that the engine takes from a device one by one. It takes the others only as a batch. */
const SINGLE_DEVICE_EDITS = ['text', 'notes', 'comment']

/** Saves edits of a deck's slides, also when somebody else has given the slide another name. */
export const slideElements = (store: RemoteDeck, say: Say, isDevice = false) => {
  const { client, sessionKey, deck, ownSteps } = store
  const trail = RenameTrail.of(store)

  /** A failed read does not fail the write, which has already succeeded. */
  const read = (name: string) =>
    readFrames(client, sessionKey, deck, [name]).then(
      ({ frames }) => frames[0],
      () => undefined,
    )

  /** Puts the edited slide of an answer into the store. `base` is the `updatedAt` of the version that was edited. */
  const show = async ({ frame, conflict }: FrameEditResult, base?: number): Promise<DesignFrame | null> => {
    // The slides may have been renumbered, which only the whole outline shows.
    if (conflict) await store.loadOutline()
    // The answer to a paired device lacks the slide's HTML, so read the slide.
    const now = frame?.html === '' ? await read(frame.name) : frame
    const isOwnResult = !conflict && now?.updatedAt === frame?.updatedAt
    if (now) store.put(now, isOwnResult ? base : undefined)
    return now ?? null
  }

  const save = async (page: DesignFrame, edits: DesignEdit[]): Promise<FrameEditResult> => {
    const slide = { sessionKey, deck, name: page.name, base: page.updatedAt }
    const [first] = edits
    const isSingle =
      first && edits.length === 1 && (!isDevice || SINGLE_DEVICE_EDITS.some((kind) => kind in first.edit))
    const answer = await (isSingle
      ? client.call('slides.edit', { ...slide, ...first })
      : client.call('slides.batch', { ...slide, edits }))
    return { ...answer, frame: await show(answer, page.updatedAt) }
  }

  const writer = new ElementWriter({
    ownSteps,
    newest: (page) => store.frames().find(({ name }) => name === trail.nameOf(page)),
    async save(page, edits) {
      const answer = await trail.writeAlsoRenamed(page, (to) => save(to, edits))
      // Another slide may have taken this name while the edited one was renamed. Return no frame then, so that the
      // edits are not applied to that slide.
      const mayBeRenamed = answer.frame?.html !== page.html && trail.candidates(page).length > 0
      return answer.conflict && mayBeRenamed ? { ...answer, frame: null } : answer
    },
    nameOf: () => deck,
    say,
    conflict: WRITE_COPY.editConflict,
  })

  return {
    writer,
    show,
    /**
     * Saves again under the new name if the slide was only renamed. Other conflicts are returned to the notes editor.
     */
    saveNotes: (page: DesignFrame, notes: string): Promise<FrameEditResult> =>
      writer.run(trail.writeAlsoRenamed(page, (to) => save(to, [{ at: 0, edit: { notes } }]))),
  }
}
