/*
 * Sends the assistant one chat message and has the real agent program carry out the scripted tool
 * call that follows. The project must then be in the engine's own list, which shows that the call
 * got from the program back into the engine.
 */
import { mkdirSync, realpathSync } from 'node:fs'
import path from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { ProgramNotes } from '../agents'
import { systemClock } from '../core'
import { claudeProgram } from '../testing/claude-program'
import { startModelServer } from '../testing/model-server'
import { tempFolder } from '../testing/temp-db'
import { ClaudeAgents } from './claude-agents'
import { createEngine } from './create-engine'

test('the assistant registers a project with the real agent program', { timeout: 20_000 }, async () => {
  const root = realpathSync(tempFolder())
  const dir = path.join(root, 'site')
  mkdirSync(dir)
  // The script is keyed by the message's text: first the tool call, then the closing words.
  const model = await startModelServer({
    'new project': [{ tool: 'mcp__pelmoria-projects__project_add', input: { dir } }, 'Done.'],
  })
  const claude = new ClaudeAgents(systemClock, new ProgramNotes(path.join(root, 'agents')), claudeProgram())
  const engine = createEngine({
    dataDir: path.join(root, 'data'),
    pcId: 'pc',
    deps: {
      zunDir: path.join(root, 'assistant'),
      userConfigDir: path.join(root, 'account'),
      startChild: (options) =>
        claude.startChild({ ...options, env: { ...options.env, ...model.claudeEnv(root) } }),
    },
  })
  onTestFinished(async () => {
    await engine.stop()
    await model.close()
  })

  await engine.call('zun.send', { text: 'new project' })
  // Until the answer is in, the last message has another text or none, and the failed expectation
  // means another try.
  await vi.waitFor(async () => {
    expect((await engine.call('zun.history', {})).messages.at(-1)?.text).toBe('Done.')
  }, 15_000)

  // The tool was given only a folder, so the name comes from its last part: `<root>/site` becomes
  // `site`.
  expect((await engine.call('project.list', {})).projects).toMatchObject([{ name: 'site', dir }])
})
