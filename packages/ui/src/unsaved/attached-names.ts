import { keptWork } from './kept-work'
import { UNSAVED_COPY as COPY } from './texts'

const placeOf = (message: string) => `${message}:files`

export const namesOf = (files: readonly { name: string }[], pictures: number): string[] => [
  ...files.map(({ name }) => name),
  ...(pictures > 0 ? [COPY.pictures(pictures)] : []),
]

/**
 * What waits with the words of a message. Only the words outlast the window, and the next one says what they would go out
 * without.
 */
export const attachedNames = {
  keep(message: string, files: readonly { name: string }[], pictures: number): void {
    const names = namesOf(files, pictures)
    keptWork.put(placeOf(message), names.length > 0 ? names : undefined)
  },

  missing(message: string): string | null {
    const names = keptWork.get<string[]>(placeOf(message))
    return names ? COPY.missing(names) : null
  },
}
