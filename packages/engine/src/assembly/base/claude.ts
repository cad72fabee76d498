import path from 'node:path'
import { ProgramNotes } from '../../agents'
import type { Area } from '../../area'
import type { Core } from '../../core'
import type { BaseNeeds } from './base-needs'
import { ClaudeAgents } from './claude-agents'

/** The Claude program of this PC. */
export interface Claude extends Pick<ClaudeAgents, 'path' | 'switchFrom' | 'codeModeBlocked' | 'startChild'> {
  /** Records the running programs, so that the next start can end them after a crash. */
  notes: ProgramNotes
  /** Reads the installed version in the background. */
  readVersion(): void
}

export const createClaude = ({ clock, dataDir }: Core, { world, stores: { harness } }: BaseNeeds) => {
  const notes = new ProgramNotes(path.join(dataDir, 'agents'))
  const agents = new ClaudeAgents(clock, notes, world.claudePath, () => harness.claudeVersion)
  return {
    path: agents.path,
    switchFrom: agents.switchFrom,
    notes,
    codeModeBlocked: agents.codeModeBlocked,
    startChild: world.startChild ?? agents.startChild,
    readVersion(): void {
      harness.readClaudeVersion(agents.path).catch(() => {}) // not installed; the first agent reports that
    },
    start(): void {
      if (!world.startChild) agents.start() // a replaced `startChild` needs no preparation
    },
    stop: () => agents.stop(),
  } satisfies Area & Claude
}
