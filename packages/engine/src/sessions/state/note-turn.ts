/** Counts for the log what happens while the agent writes a handoff note. */
export interface NoteTurn {
  /** The number of messages that arrived meanwhile. */
  userMsgs: number
  /** Files that the agent changed, relative to the conversation's folder. */
  wrote: Set<string>
  /** The number of refused tool calls. */
  denied: number
  /** The number of open items in STATUS.md before the note; null if the file cannot be read. */
  openLinesBefore: number | null
}
