import type { DesignEdit, DesignFrame } from '@pelmoria/contract'
import { offsetsAround, offsetsInOrder } from './retyped-offsets'

/** Whether the two versions of a page differ only by changes that this screen saved. */
export type IsOwnStep = (from: DesignFrame, to: DesignFrame) => boolean

/** Records which versions of a page differ only by changes that this screen saved. */
export class OwnSteps {
  /**
   * The modification times of each page's successive versions, as long as only changes that this screen saved lie
   * between them.
   */
  private readonly versions = new Map<string, number[]>()

  /**
   * Records a page that this screen saved. `base` is the time of the version that it replaced. If someone else made
   * that version, the list starts again with it.
   */
  add({ name, updatedAt }: DesignFrame, base: number): void {
    const before = this.versions.get(name)
    this.versions.set(name, [...(before?.at(-1) === base ? before : [base]), updatedAt])
  }

  readonly isStep: IsOwnStep = (from, to) => {
    const versions = this.versions.get(to.name)
    return versions?.at(-1) === to.updatedAt && versions.includes(from.updatedAt)
  }

  /** Converts the edits to the newest version, if only changes that this screen saved lie between. */
  rebaseOnOwnChanges(frame: DesignFrame, edits: DesignEdit[], newest: DesignFrame | undefined) {
    const offsets =
      newest?.html && this.isStep(frame, newest) ? offsetsInOrder(frame.html, newest.html) : null
    return newest && offsets
      ? { frame: newest, edits: edits.map((edit) => ({ ...edit, at: offsets.get(edit.at) ?? edit.at })) }
      : { frame, edits }
  }

  /**
   * Rebases the edits onto a version that somebody else has just made. If the page's HTML has changed, this works only
   * for a single text edit whose element still has its old text; otherwise the result is undefined.
   */
  rebaseOnForeignChange(
    frame: DesignFrame,
    edits: DesignEdit[],
    newest: DesignFrame,
  ): DesignEdit[] | undefined {
    if (newest.html && newest.html === frame.html) {
      this.add(newest, frame.updatedAt) // Only its name or its time has changed.
      return edits
    }
    const [textEdit] = edits
    if (!textEdit || edits.length > 1 || !('text' in textEdit.edit)) return undefined
    const at = offsetsAround(frame.html, newest.html, textEdit.at)?.get(textEdit.at)
    return at === undefined ? undefined : [{ ...textEdit, at }]
  }
}
