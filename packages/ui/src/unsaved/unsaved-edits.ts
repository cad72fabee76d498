import { useCallback } from 'react'
import { useMounted } from '../client/use-mounted'
import { PageStore } from '../kit'

/** An edit of the person that could not be saved. */
export interface UnsavedEdit {
  /** The file's name on its screen. */
  name: string
  /** What failed, if it was not a save. */
  title?: string
  /** Retries the save. Rejects if it fails again. */
  again?: () => Promise<unknown>
  /** The text is stored, and reappears when its screen is opened. */
  kept?: boolean
  /** Text for the person to copy when it can no longer be saved. */
  words?: string
}

interface ReportedEdit extends UnsavedEdit {
  id: number
  why: string
  busy?: boolean
}

/** Failed saves whose screen has closed. The window shows each until the person has dealt with it. */
class UnsavedEdits extends PageStore<{ edits: readonly ReportedEdit[] }> {
  private lastId = 0

  constructor() {
    super({ edits: [] })
  }

  add(why: string, edit: UnsavedEdit): void {
    this.lastId += 1
    this.set({ edits: [...this.state.edits, { ...edit, why, id: this.lastId }] })
  }

  drop(id: number): void {
    this.set({ edits: this.state.edits.filter((edit) => edit.id !== id) })
  }

  async saveAgain({ id, again }: ReportedEdit): Promise<void> {
    this.change(id, { busy: true })
    try {
      await again?.()
      this.drop(id)
    } catch (error) {
      this.change(id, { busy: false, why: (error as Error).message })
    }
  }

  private change(id: number, fields: Partial<ReportedEdit>): void {
    this.set({ edits: this.state.edits.map((edit) => (edit.id === id ? { ...edit, ...fields } : edit)) })
  }
}

export const unsavedEdits = new UnsavedEdits()

/** Reports the result of a change. After a failure, `edit` is what would be lost. */
export type Say = (text: string, edit?: UnsavedEdit) => void

/**
 * Returns a function that shows a message through `show`. Once the screen has closed, the application's window shows
 * the edits that could not be saved.
 */
export const useSay = (show: (text: string) => void): Say => {
  const mounted = useMounted()
  return useCallback(
    (text, edit) => (edit && !mounted.current ? unsavedEdits.add(text, edit) : show(text)),
    [show, mounted],
  )
}
