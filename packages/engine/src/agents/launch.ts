/** How to start an agent program. Arguments for its mode are added after `args`. */
export interface Launch {
  command: string
  args: string[]
  env?: Record<string, string>
}

/** "no-node": the program is a script, and there is no Node.js to run it. */
export type LaunchOutcome<L extends Launch = Launch> = L | 'not-installed' | 'no-node'

/** Why an agent program must not be started or count as ready. */
export interface GateRefusal {
  state: 'old' | 'missing'
  note: string
}
