/*
 * Extends the Claude setup with Codex and Gemini, so that all three programs talk to the same
 * scripted model and share one root folder. The result can be passed to an engine as part of its
 * dependencies.
 */
import type { Script } from '@pelmoria/stand-ins/model'
import type { EngineWorld } from '../src/assembly/engine-world'
import { codexProgram } from './codex-program'
import { geminiProgram } from './gemini-program'
import { NO_AGENT_JOBS } from './no-agent-jobs'
import { realClaude } from './real-claude'

/** All three real agent programs for an engine, with a scripted model. */
export const realPrograms = async (script: Script) => {
  // Also registers the closing of the model server, so nothing is left to clean up here.
  const { root, model, startChild } = await realClaude(script)
  const programs = {
    startChild,
    agentJobs: NO_AGENT_JOBS,
    agentStepMs: 60_000,
    codexLaunch: () => ({ command: codexProgram(), args: [], env: model.codexEnv(root) }),
    geminiApi: model.url,
    // Gemini is started as a script under the Node that runs the tests, whereas Codex is a command
    // of its own.
    geminiLaunch: () => ({
      command: process.execPath,
      args: [geminiProgram()],
      kind: 'gemini' as const,
      env: model.geminiEnv(root),
    }),
  } satisfies Partial<EngineWorld>
  return { root, model, programs }
}
