import type { EditFailure } from './texts'

/** An edit that does not apply to the text. Its message is a key of `EDIT_COPY`. */
export class EditError extends Error {
  constructor(readonly key: EditFailure) {
    super(key)
  }
}
