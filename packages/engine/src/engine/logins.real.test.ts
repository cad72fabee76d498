/*
 * Signs two accounts in, lets the first reach its limit after a tool call, and expects the second
 * to finish the same conversation. A scripted model tells the accounts apart by the login in the
 * request, and a local service stands in for the login API. The transcript and the account list
 * then show that the switch was made and told to the person.
 */
import { realpathSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { ProgramNotes } from '../agents'
import { systemClock } from '../core'
import { claudeProgram } from '../testing/claude-program'
import { limitReached } from '../testing/claude-wire'
import { startLoginService } from '../testing/login-service'
import { writeLogin } from '../testing/logins'
import { startModelServer } from '../testing/model-server'
import { tempFolder } from '../testing/temp-db'
import { ClaudeAgents } from './claude-agents'
import { createEngine } from './create-engine'

/** Stands in for the Claude program where a person signs in: it finds the new login in a folder. */
const signInWith = (folder: string): string => {
  // The folder is written into the script now, but `$CLAUDE_CONFIG_DIR` is filled in by the shell
  // at run time, so the login lands wherever the engine points the program. Mode 0o700 makes the
  // file executable.
  const program = path.join(tempFolder(), 'claude')
  writeFileSync(program, `#!/bin/sh\nmv ${folder}/.credentials.json "$CLAUDE_CONFIG_DIR"\n`, { mode: 0o700 })
  return program
}

test('a login that reaches its limit in the middle of the work makes way for the other one', {
  timeout: 30_000,
}, async () => {
  const root = realpathSync(tempFolder())
  const service = await startLoginService()
  // The first login gets a tool call and, once the result is back, a limit that ends in an hour
  // (3,600,000 ms); the other login is answered at once.
  const model = await startModelServer(({ login, results }) => {
    if (login === 'ben') return 'Done.'
    return results.length === 0
      ? ['Let me look.', { tool: 'Bash', input: { command: 'ls' } }]
      : limitReached(Date.now() + 3_600_000)
  })
  const claude = new ClaudeAgents(systemClock, new ProgramNotes(path.join(root, 'agents')), claudeProgram())
  // The API key is left out so that the agent uses the account's login, on which the scripted
  // answers depend.
  const { ANTHROPIC_API_KEY: _, ...env } = model.claudeEnv(root)
  const engine = createEngine({
    dataDir: path.join(root, 'data'),
    pcId: 'pc',
    deps: {
      zunDir: path.join(root, 'assistant'),
      userConfigDir: path.join(root, '.claude'),
      loginApi: service.url,
      claudePath: signInWith(path.join(root, 'next')),
      // `claudePath` is only the sign-in script here; the conversations run on the real program
      // through this function.
      startChild: (options) => claude.startChild({ ...options, env: { ...options.env, ...env } }),
    },
  })
  onTestFinished(async () => {
    await engine.stop()
    await model.close()
  })
  // One after the other, because each sign-in moves the login file away and so frees the folder
  // for the next one.
  for (const owner of ['ann', 'ben']) {
    writeLogin(owner, path.join(root, 'next'))
    await engine.call('accounts.add', {})
  }

  await engine.call('zun.send', { text: 'look around' })
  const transcript = async () => (await engine.call('zun.history', {})).messages.map(({ text }) => text)
  await vi.waitFor(async () => expect(await transcript()).toContain('Done.'), 15_000)

  // The exact list also shows that the words before the tool call, from the turn that hit the
  // limit, do not stay in the transcript.
  expect(await transcript()).toEqual([
    'look around',
    '계정 A가 한도에 닿아 계정 B로 넘어갔어요 · 대화는 그대로 이어져요',
    'Done.',
  ])
  expect((await engine.call('accounts.list', {})).accounts).toMatchObject([
    { emailMasked: 'an***@example.com', status: 'limited' },
    { emailMasked: 'be***@example.com', status: 'active' },
  ])
})
