import { mkdirSync } from 'node:fs'
import path from 'node:path'
import type { GeminiLaunch } from '../src/agents'

const PROGRAM = `
  const answers = JSON.parse(process.env.ANSWERS)
  require('readline').createInterface({ input: process.stdin }).on('line', (line) => {
    const { id, method } = JSON.parse(line)
    if (answers[method]) console.log(JSON.stringify({ jsonrpc: '2.0', id, ...answers[method] }))
  })
  setInterval(() => require('fs').appendFileSync(process.env.TRACE, '.'), 20)`

/**
 * A process that replaces an agent program. It answers each method in `answers` and ignores all others. While it runs,
 * the file "trace" in the home folder grows.
 */
export const scriptedProcess = (home: string, answers: Record<string, object>) => ({
  command: process.execPath,
  args: ['-e', PROGRAM, 'agent'],
  env: { ANSWERS: JSON.stringify(answers), TRACE: path.join(home, 'trace') },
})

/** A scripted process that replaces the `gemini` program. Its settings are in the home folder. */
export const scriptedGemini = (
  home: string,
  answers: Record<string, object>,
  env: Record<string, string> = {},
): GeminiLaunch => {
  mkdirSync(path.join(home, '.gemini'), { recursive: true })
  const agent = scriptedProcess(home, answers)
  return {
    ...agent,
    kind: 'gemini',
    env: { ...agent.env, GEMINI_CLI_HOME: home, GEMINI_API_KEY: '', ...env },
  }
}

export const GEMINI_READY = {
  initialize: { result: { agentInfo: { version: '0.72.0' } } },
  'session/new': {
    result: {
      sessionId: 's1',
      models: { availableModels: [{ modelId: 'auto' }, { modelId: 'gemini-2.5-pro', name: 'Pro' }] },
    },
  },
}

export const GEMINI_SIGNED_OUT = {
  ...GEMINI_READY,
  'session/new': { error: { code: -32000, message: 'Gemini API key is missing or not configured.' } },
}
