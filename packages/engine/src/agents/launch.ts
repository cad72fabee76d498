/** How an agent program is started; the mode word and its arguments follow `args`. */
export interface Launch {
  command: string
  args: string[]
  env?: Record<string, string>
}

/** "no-node": the program is a script, and nothing here can run it. */
export type LaunchOutcome<L extends Launch = Launch> = L | 'not-installed' | 'no-node'

/** Why an agent program must not start or count as ready. */
export interface GateRefusal {
  state: 'old' | 'missing'
  note: string
}
