/*
 * Starts the Claude program against a local model server that follows the test's script. Each call
 * gets its own folder and server, and the server closes when the test ends.
 */
import { realpathSync } from 'node:fs'
import path from 'node:path'
import { claudeProgram } from '@pelmoria/stand-ins/claude-program'
import { type Script, startModelServer } from '@pelmoria/stand-ins/model'
import { onTestFinished } from 'vitest'
import { type AgentChildOptions, ProgramNotes } from '../src/agents'
import { ClaudeAgents } from '../src/assembly/base/claude-agents'
import { systemClock } from '../src/core'
import { tempFolder } from './temp-db'

/** The real Claude program for an engine's agents, with a scripted model. */
export const realClaude = async (script: Script, version: string | null = null) => {
  // Resolves symbolic links, since the temporary folder can lie behind one, as on macOS.
  const root = realpathSync(tempFolder())
  const model = await startModelServer(script)
  onTestFinished(() => model.close())
  const claude = new ClaudeAgents(
    systemClock,
    new ProgramNotes(path.join(root, 'agents')),
    claudeProgram(),
    () => version,
  )
  // The model's variables are spread last, so they win over those of the caller.
  const startChild = (options: AgentChildOptions) =>
    claude.startChild({ ...options, env: { ...options.env, ...model.claudeEnv(root) } })
  return { root, model, startChild }
}
