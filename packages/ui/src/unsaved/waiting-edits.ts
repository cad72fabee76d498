import { NOT_REACHED } from '@pelmoria/contract'
import { crashCopies } from './crash-copies'
import { type UnsavedEdit, unsavedEdits } from './unsaved-edits'

type WaitingEdit = Pick<UnsavedEdit, 'name' | 'words'>

/** Edits that this window is saving, by place. */
const waiting = new Map<string, Set<WaitingEdit>>()

/**
 * Edits of another PC's files, whose saves wait while the connection is lost. If this window closes first, the next
 * window reports them. `place` is the same key as in `keptWork`.
 */
export const waitingEdits = {
  /** Resolves when the save has ended. */
  async add(place: string, edit: WaitingEdit, save: Promise<unknown>): Promise<void> {
    const edits = waiting.get(place) ?? new Set()
    waiting.set(place, edits.add(edit))
    crashCopies.put(place, [...edits])
    const release = crashCopies.hold(place)
    await Promise.allSettled([save])
    edits.delete(edit)
    crashCopies.put(place, edits.size > 0 ? [...edits] : undefined)
    release()
  },

  /** Reports what a closed window could not save. */
  async reportUnsaved(place: string): Promise<void> {
    if (await crashCopies.isHeld(place)) return
    const left = crashCopies.take<WaitingEdit[]>(place) ?? []
    for (const name of new Set(left.map((edit) => edit.name))) {
      const words = left.flatMap((edit) => (edit.name === name && edit.words) || [])
      unsavedEdits.add(NOT_REACHED, { name, words: words.join('\n') })
    }
  },
}
