import { letterOf } from '@pelmoria/contract'
import type { SheetOp } from '../file/sheet-op'

const MAX_STEPS = 100

export type Step = 'undo' | 'redo'

type Press = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'>

export const stepOf = (event: Press): Step | undefined => {
  if (event.altKey || !(event.ctrlKey || event.metaKey)) return undefined
  const letter = letterOf(event)
  if (letter === 'z') return event.shiftKey ? 'redo' : 'undo'
  return letter === 'y' && event.ctrlKey ? 'redo' : undefined
}

/** The operations that undo and redo the person's edits, by file, the latest last. */
export class EditHistory {
  private readonly steps = { undo: new Map<string, SheetOp[]>(), redo: new Map<string, SheetOp[]>() }

  /** Records the inverse of a change. A new edit, which has no `step`, clears the redo list. */
  add(file: string, inverse: SheetOp | undefined, step?: Step): void {
    if (!step) this.steps.redo.delete(file)
    if (!inverse) return
    const into = this.steps[step === 'undo' ? 'redo' : 'undo']
    into.set(file, [...(into.get(file) ?? []), inverse].slice(-MAX_STEPS))
  }

  popStep(file: string, step: Step): SheetOp | undefined {
    return this.steps[step].get(file)?.pop()
  }
}
