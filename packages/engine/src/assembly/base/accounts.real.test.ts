/*
 * Runs the real agent program against a scripted model server and a local login service, to check
 * what the engine does when a login reaches its limit. `setUp` starts the servers once and returns
 * `open`, which can be called again to open another engine on the same data folder, as after a
 * restart. A message goes through the engine and the program to the script, and the tests read the
 * outcome from the history.
 */
import { realpathSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { claudeProgram } from '@pelmoria/stand-ins/claude-program'
import { limitReached, type Script, startModelServer } from '@pelmoria/stand-ins/model'
import { expect, onTestFinished, vi } from 'vitest'
import { startLoginService } from '../../../testing/login-service'
import { writeLogin } from '../../../testing/logins'
import { openEngine } from '../../../testing/open-engine'
import { tempFolder } from '../../../testing/temp-db'
import { testWith } from '../../../testing/test-with'
import { ProgramNotes } from '../../agents'
import { systemClock } from '../../core'
import { ClaudeAgents } from './claude-agents'

const test = testWith('/bin/sh')

/** A fake Claude program for the login. It finds the new login in a folder. */
const signInWith = (folder: string): string => {
  const program = path.join(tempFolder(), 'claude')
  // The file is moved, not copied, so each login can be picked up once and `add` has to write a
  // new one before every call. The mode makes the script executable.
  writeFileSync(program, `#!/bin/sh\nmv ${folder}/.credentials.json "$CLAUDE_CONFIG_DIR"\n`, { mode: 0o700 })
  return program
}

/** The real agent program with several added logins. `used` is the used share of each login's allowance. */
const setUp = async (script: Script, used: Record<string, number>) => {
  const root = realpathSync(tempFolder())
  // The share is looked up at each request, so a test can change `used` while the engine runs.
  const service = await startLoginService(({ what, token }) =>
    what === 'GET /api/oauth/usage' ? { five_hour: { utilization: used[token] } } : 404,
  )
  const model = await startModelServer(script)
  onTestFinished(() => model.close())
  const claude = new ClaudeAgents(systemClock, new ProgramNotes(path.join(root, 'agents')), claudeProgram())
  // The key is taken out so that the program works with the added logins; the script tells them
  // apart by `login`.
  const { ANTHROPIC_API_KEY: _, ...env } = model.claudeEnv(root)
  const next = path.join(root, 'next')
  const claudePath = signInWith(next)

  const open = () => {
    const engine = openEngine(path.join(root, 'data'), {
      loginApi: service.url,
      claudePath,
      // `env` comes last, so the model server's values win over those of the engine.
      startChild: (options) => claude.startChild({ ...options, env: { ...options.env, ...env } }),
    })
    const said = async () => (await engine.call('zun.history', {})).messages.map(({ text }) => text)
    return {
      ...engine,
      said,
      hears: (text: string | RegExp) =>
        vi.waitFor(async () => expect((await said()).at(-1)).toMatch(text), 45_000),
      add: (owner: string) => {
        writeLogin(owner, next)
        return engine.call('accounts.add', {})
      },
    }
  }
  return { open, requests: model.requests }
}

test('a login that reaches its limit in the middle of the work makes way for the other one', async () => {
  const { open } = await setUp(
    ({ login, results }) => {
      if (login === 'ben') return 'Done.'
      // The first request has no tool results, so the script asks for `ls`. The next one brings
      // the result and meets the limit, which is thus in the middle of a turn.
      return results.length === 0
        ? ['Let me look.', { tool: 'Bash', input: { command: 'ls' } }]
        : limitReached(Date.now() + 3_600_000)
    },
    { ann: 100, ben: 20 },
  )
  const { call, add, said, hears } = open()
  await add('ann')
  await add('ben')
  await call('zun.send', { text: 'look around' })
  await hears('Done.')
  // 'Let me look.' is absent: what the first login said before its limit does not stay in the
  // history.
  expect(await said()).toEqual([
    'look around',
    '계정 A가 한도에 닿아 계정 B로 넘어갔어요 · 대화는 그대로 이어져요',
    'Done.',
  ])
  expect((await call('accounts.list', {})).accounts).toMatchObject([
    { label: 'A', emailMasked: 'an***@example.com', status: 'limited', usagePct: 100 },
    { label: 'B', emailMasked: 'be***@example.com', status: 'active', usagePct: 20 },
  ])
})

test('a wait for the only login outlives a restart, and ends as soon as the limit is lifted', async () => {
  const used = { ann: 100 }
  // The script and the login service read the same object, so one assignment lifts the limit in
  // both.
  const { open, requests } = await setUp(
    () => (used.ann === 100 ? limitReached(Date.now() + 3_600_000) : 'Done.'),
    used,
  )
  const before = open()
  await before.add('ann')
  await before.call('zun.send', { text: 'look around' })
  const waits = /^모든 계정이 한도에 닿았어요 · 가장 빠른 계정 A는/
  await before.hears(waits)
  // The first engine has to stop before the second opens, because both use the same data folder.
  await before.stop()

  // An unchanged count after the restart shows that the engine took up the wait again without
  // asking the model.
  const asked = requests.length
  const { start, call, hears, said } = open()
  await start()
  await hears(waits)
  expect(requests).toHaveLength(asked)
  used.ann = 10
  // Nobody sends a message here: the list is requested after the share has dropped, and the work
  // goes on by itself.
  await call('accounts.list', {})
  await hears('Done.')
  const notice = expect.stringMatching(waits)
  // The notice appears twice, once from each engine. The request to continue between them was not
  // sent by the test.
  expect(await said()).toEqual(['look around', notice, '이어서 해 줘', notice, 'Done.'])

  const [account] = (await call('accounts.list', {})).accounts
  await call('accounts.remove', { id: account?.id ?? '' })
  expect(await call('accounts.list', {})).toEqual({ accounts: [], auto: true })
})
