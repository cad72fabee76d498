/** Why no turn can run, as it is told to the person. */
export interface StartFailure {
  text: string
  transcriptGone?: true
}

/** A failure to start whose message is a finished text for the person. */
export class StartRefused extends Error {}
