import type { DesignEdit, DesignFrame, FrameEditResult } from '@pelmoria/contract'
import { isLinkDown } from '../../client/link-down'
import { type Say, unsavedEdits } from '../../unsaved'
import { EditTurns } from './edit-turns'
import type { OwnSteps } from './own-steps'

/** The files of the pages that a screen shows. */
interface PageFiles {
  ownSteps: OwnSteps
  /** The page's newest version that the screen has. */
  newest(page: DesignFrame): DesignFrame | undefined
  /**
   * Saves the edits if the file still has this version, and shows the returned page. The result has no frame if the
   * name now belongs to another page.
   */
  save(page: DesignFrame, edits: DesignEdit[]): Promise<FrameEditResult>
  /** The page's name in messages about an unsaved edit. */
  nameOf(page: DesignFrame): string
  say: Say
  /** The message for when somebody else has changed the page. */
  conflict: string
}

/** Saves what the person changes in pages that an AI may be changing too. */
export class ElementWriter extends EditTurns {
  constructor(private readonly files: PageFiles) {
    super()
  }

  /** Returns whether the edits were written. If not, the person has been told. */
  async write(page: DesignFrame, edits: DesignEdit[]): Promise<boolean> {
    // An edit that is sent before the reply to the last one would cause a conflict.
    while (this.running) await this.running
    const { ownSteps, newest } = this.files
    const carried = ownSteps.rebaseOnOwnChanges(page, edits, newest(page))
    return this.run(this.save(carried.frame, carried.edits))
  }

  private async save(page: DesignFrame, edits: DesignEdit[]): Promise<boolean> {
    const { files } = this
    const name = files.nameOf(page)
    try {
      const { frame, conflict } = await files.save(page, edits)
      if (!conflict) return true
      const carried = frame && files.ownSteps.rebaseOnForeignChange(page, edits, frame)
      if (carried) return await this.save(frame, carried)
      files.say(files.conflict, { name })
    } catch (error) {
      const saveAgain = async () => {
        if ((await files.save(page, edits)).conflict) throw new Error(files.conflict)
      }
      // After a lost connection the page is loaded again without the edit, so the window keeps offering to save it. A
      // comment needs no offer: its text is still in the input field.
      const isDropped = isLinkDown(error) && !edits.some(({ edit }) => 'comment' in edit)
      const report = isDropped ? unsavedEdits.add.bind(unsavedEdits) : files.say
      report((error as Error).message, { name, again: saveAgain })
    }
    return false
  }
}
