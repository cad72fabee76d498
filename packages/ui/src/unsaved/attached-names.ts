import { keptState } from './kept-state'
import { UNSAVED_COPY as COPY } from './texts'

const namesAt = (message: string) => keptState<string[]>(`${message}:files`, [])

export const namesOf = (files: readonly { name: string }[], pictures: number): string[] => [
  ...files.map(({ name }) => name),
  ...(pictures > 0 ? [COPY.pictures(pictures)] : []),
]

/**
 * The names of the files and pictures attached to an unsent message. Only its text outlives the window, and the next
 * window says which attachments are missing.
 */
export const attachedNames = {
  keep: (draftKey: string, files: readonly { name: string }[], pictures: number): void =>
    namesAt(draftKey).set(namesOf(files, pictures)),

  /** The warning that names the missing attachments. */
  missing(draftKey: string): string | null {
    const names = namesAt(draftKey).get()
    return names.length > 0 ? COPY.missing(names) : null
  },
}
