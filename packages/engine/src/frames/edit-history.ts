const MAX_STEPS = 50
const MAX_FILES = 40

/** A file's whole text before and after one write. */
interface Step {
  before: string
  after: string
}

/** Undo and redo per file, in memory. A file that someone else changed meanwhile loses its steps. */
export class EditHistory {
  /** By full path; the file that was pushed last comes last. */
  private readonly files = new Map<string, { undo: Step[]; redo: Step[] }>()

  push(path: string, before: string, after: string): void {
    const undo = [...(this.files.get(path)?.undo ?? []), { before, after }].slice(-MAX_STEPS)
    this.files.delete(path)
    this.files.set(path, { undo, redo: [] })
    for (const oldest of [...this.files.keys()].slice(0, -MAX_FILES)) this.files.delete(oldest)
  }

  /**
   * Undoes the last step and returns the text to write. Null if there is no step, or if someone else has changed the
   * file.
   */
  undo(path: string, current: string): string | null {
    return this.moveStep(path, 'undo', (step) => step.after === current)?.before ?? null
  }

  /** Redoes the step that was undone last. Otherwise like `undo`. */
  redo(path: string, current: string): string | null {
    return this.moveStep(path, 'redo', (step) => step.before === current)?.after ?? null
  }

  /** Assigns the histories to the new names of renamed files. Two files may swap their names. */
  move(pairs: readonly (readonly [from: string, to: string])[]): void {
    const moving = pairs.map(([from, to]) => ({ to, steps: this.files.get(from) }))
    for (const path of pairs.flat()) this.files.delete(path)
    for (const { to, steps } of moving) if (steps) this.files.set(to, steps)
  }

  private moveStep(
    path: string,
    from: 'undo' | 'redo',
    matchesFile: (step: Step) => boolean,
  ): Step | undefined {
    const steps = this.files.get(path)
    const step = steps?.[from].pop()
    if (!steps || !step) return undefined
    if (!matchesFile(step)) {
      this.files.delete(path)
      return undefined
    }
    steps[from === 'undo' ? 'redo' : 'undo'].push(step)
    return step
  }
}
