/** What happens while the agent writes a handoff note, for the log. */
export interface NoteTurn {
  /** Messages of others meanwhile. */
  userMsgs: number
  /** Files that the agent changed, as seen from the conversation's folder. */
  wrote: Set<string>
  /** Tool calls that it was refused. */
  denied: number
  openBefore: number | null
}
