import { homedir } from 'node:os'
import path from 'node:path'
import type { AgentChildOptions, AgentHandle } from '../agents'
import { type Clock, systemClock } from '../core'

/** What the engine needs from outside. The desktop shell and tests replace what they must. */
export interface EngineWorld {
  clock: Clock
  /** The built-in assistant works here. */
  zunDir: string
  /** The person's own settings and login of the Claude program. */
  userConfigDir: string
  /** The Claude program; searched for on its first use when it is not given. */
  claudePath?: string
  /** Starts an agent on Claude, in place of the program. */
  startChild?(options: AgentChildOptions): AgentHandle
}

export const engineWorld = (given: Partial<EngineWorld> = {}): EngineWorld => ({
  clock: systemClock,
  zunDir: path.join(homedir(), 'pelmoria'),
  userConfigDir: process.env.CLAUDE_CONFIG_DIR?.trim() || path.join(homedir(), '.claude'),
  ...given,
})
