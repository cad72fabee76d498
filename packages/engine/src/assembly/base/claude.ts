import path from 'node:path'
import { ProgramNotes } from '../../agents'
import type { EngineCore } from '../engine-core'
import { ClaudeAgents } from './claude-agents'
import type { Upkeep } from './upkeep'

interface ClaudeNeeds {
  upkeep(): Upkeep
}

export type Claude = ReturnType<typeof createClaude>

/** The Claude program of this PC, which stands back where others start the agents. */
export const createClaude = ({ clock, dataDir, world }: EngineCore, { upkeep }: ClaudeNeeds) => {
  const notes = new ProgramNotes(path.join(dataDir, 'agents'))
  const agents = new ClaudeAgents(clock, notes, world.claudePath, () => upkeep().harness.claudeVersion)
  return {
    /** Fails while there is none. */
    path: agents.path,
    notes,
    codeModeBlocked: agents.codeModeBlocked,
    startChild: world.startChild ?? agents.startChild,
    start(): void {
      if (!world.startChild) agents.start()
    },
    stop: () => agents.stop(),
  }
}
