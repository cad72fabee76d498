/** Why no turn can run, as a text for the person. */
export interface StartFailure {
  text: string
  transcriptGone?: true
}

/** A refused start. The message is shown to the person as it is. */
export class StartRefused extends Error {}
