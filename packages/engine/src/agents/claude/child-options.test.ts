/*
 * Checks how the options of an agent child become the environment, settings and permission hooks
 * of a Claude program. The first tests cover what the child inherits and which login and memory
 * folder it uses. The later ones call the PreToolUse hooks directly, as the program would, and
 * look at the decision that comes back. Several results depend on the program's version, which the
 * tests pass in beside its path.
 */
import { homedir } from 'node:os'
import { join } from 'node:path'
import { fields } from '@pelmoria/contract'
import { expect, test, vi } from 'vitest'
import type { AgentChildOptions, ToolDecision } from '../agent'
import { accountEnv, childEnvironment, childOptions } from './child-options'

/**
 * By default nothing is refused or sent to the person by a rule, and canUseTool denies with "no",
 * so that reason in a result shows that the person's check was reached.
 */
const options = (more: Partial<AgentChildOptions> = {}): AgentChildOptions => ({
  cwd: '/p',
  accountDir: '/account',
  canUseTool: async () => ({ behavior: 'deny', message: 'no' }),
  refuseTool: () => null,
  askTool: () => false,
  runsUnasked: () => false,
  unaskedTurn: () => false,
  ...more,
})

test('the agent inherits the environment but no secret of the application', () => {
  const own = {
    PATH: '/bin',
    CLAUDE_CODE_MAX_CONCURRENT_SUBAGENTS: '9',
    PELMORIA_RELAY_TOKEN: 'secret',
    CLAUDE_SECURESTORAGE_CONFIG_DIR: '/other',
  }
  // This name has the same form as the relay token that must vanish. It has to arrive because it
  // is handed over on purpose through the options, so the filter may cover the inherited variables
  // alone.
  const lent = { PELMORIA_BROWSER_MCP_TOKEN: 'lent' }
  // The inherited "9" wins over agentCap, while the unset workflow variable gets "3". The storage
  // folder goes the other way: the account's replaces the inherited one.
  expect(childEnvironment(options({ env: lent, extraPath: ['/tools'], agentCap: 3 }), own)).toEqual({
    PATH: '/tools:/bin',
    PELMORIA_BROWSER_MCP_TOKEN: 'lent',
    CLAUDE_SECURESTORAGE_CONFIG_DIR: '/account',
    CLAUDE_CODE_MAX_CONCURRENT_SUBAGENTS: '9',
    CLAUDE_CODE_WORKFLOW_MAX_CONCURRENT_AGENTS: '3',
    CLAUDE_CODE_EMIT_SESSION_STATE_EVENTS: '1',
    CLAUDE_CODE_MCP_APPS_HOST: '1',
  })
})

test('a key in the environment is part of the own login alone', () => {
  const own = { CLAUDE_CONFIG_DIR: '/own', ANTHROPIC_API_KEY: 'key' }
  // The account folder equals CLAUDE_CONFIG_DIR here, so the key belongs to this login. The next
  // line uses another account, which must not run on that key.
  expect(childEnvironment(options({ accountDir: '/own' }), own)).toMatchObject(own)
  expect(childEnvironment(options(), own)).not.toHaveProperty('ANTHROPIC_API_KEY')
})

test('on macOS the own login is read where the person made it, and every other one in its folder', () => {
  const folderOf = (accountDir: string, own = {}) =>
    accountEnv(accountDir, own, 'darwin').CLAUDE_SECURESTORAGE_CONFIG_DIR
  const usual = join(homedir(), '.claude')
  // The first two cases name the same folder and differ in CLAUDE_CONFIG_DIR alone: once it is
  // set, even to the usual place, the folder has to be passed on.
  expect([folderOf(usual), folderOf(usual, { CLAUDE_CONFIG_DIR: usual }), folderOf('/account')]).toEqual([
    undefined,
    usual,
    '/account',
  ])
})

test('projects with Korean names of the same length keep memories of their own', () => {
  const memoryOf = (cwd: string) =>
    fields(childOptions(options({ cwd }), { path: '/claude' }).settings).autoMemoryDirectory
  expect(memoryOf('/문서/가게')).toMatch(/[/\\]projects[/\\].+[/\\]memory$/) // the agent may write there without asking
  expect(memoryOf('/문서/가게')).toBe(memoryOf('/문서/가게'))
  // A folder name that replaced each Korean letter by the same sign would be equal for these two
  // paths, and the projects would share one memory. A path in plain Latin letters needs no setting
  // of its own.
  expect(memoryOf('/문서/가게')).not.toBe(memoryOf('/문서/학교'))
  expect(memoryOf('/work/shop')).toBeUndefined()
})

test('settings leave every decision to the person, and keep their own environment', () => {
  const settingsOf = (more: Partial<AgentChildOptions>) =>
    childOptions(options(more), { path: '/claude' }).settings
  const asks = { disableAutoMode: 'disable', crossSessionInbound: 'refuse', isolatePeerMachines: true }
  expect(settingsOf({})).toEqual(asks)
  expect(settingsOf({ workflowMode: true })).toEqual({ ...asks, ultracode: true })
  // Code mode adds its variable to the given env. Replacing the object would lose A.
  expect(settingsOf({ codeMode: true, settings: { env: { A: '1' }, model: 'm' } })).toEqual({
    ...asks,
    env: { A: '1', CLAUDE_CODE_EXPERIMENTAL_CODE_MODE: '1' },
    model: 'm',
  })
})

// Both sides of the boundary are tested. The second row has a suffix and a smaller last number, so
// versions must be compared part by part. An unknown version is treated like an old one.
test.for([
  ['2.1.327', 'initialize', undefined],
  ['2.2.0 (Claude Code)', 'initialize', undefined],
  ['2.1.326', 'argv', 'argv'],
  [null, 'argv', 'argv'],
] as const)('version %s gets its settings by %s', ([version, settingsDelivery, mcpServersDelivery]) => {
  const { settingsDelivery: settings, mcpServersDelivery: servers } = childOptions(options(), {
    path: '',
    version,
  })
  expect([settings, servers]).toEqual([settingsDelivery, mcpServersDelivery])
})

// The gates give three outcomes: Write makes a rule throw, which has to end as a refusal; Bash
// goes to the person's check; Read passes with an empty result, although refuseTool returned ""
// instead of null.
test('a failing check refuses the call, an empty reason does not', async () => {
  const gates = options({
    refuseTool: () => '',
    askTool: (tool) => {
      if (tool === 'Write') throw new Error('broken rule')
      return tool === 'Bash'
    },
  })
  const hook = childOptions(gates, { path: '' }).hooks?.PreToolUse?.[0]?.hooks[0]
  const decide = (tool_name: string) => hook?.({ tool_name, tool_input: {} } as never, '1', {} as never)
  expect(await decide('Write')).toMatchObject({
    hookSpecificOutput: {
      permissionDecision: 'deny',
      permissionDecisionReason: '도구 검사가 실패해 거절했어요',
    },
  })
  expect(await decide('Bash')).toMatchObject({ hookSpecificOutput: { permissionDecisionReason: 'no' } })
  expect(await decide('Read')).toEqual({})
})

test('a question about a command names the folder to which the shell has moved', async () => {
  const folder = '/p/.claude/worktrees/a'
  // The person's answer changes the command and keeps the other fields, including the folder that
  // was added to the question.
  const canUseTool = vi.fn(async (_: string, input: unknown): Promise<ToolDecision> => {
    return { behavior: 'allow', updatedInput: { ...(input as object), command: 'rm b' } }
  })
  const { hooks } = childOptions(options({ askTool: () => true, canUseTool }), { path: '' })
  const call = { tool_name: 'Bash', tool_input: { command: 'rm a' }, cwd: folder } as never
  const answer = () => hooks?.PreToolUse?.[0]?.hooks[0]?.(call, '1', {} as never)
  expect(await answer()).toMatchObject({
    hookSpecificOutput: {
      updatedInput: { command: 'rm b' },
      additionalContext: expect.stringContaining('rm b'), // The agent only knows the command that it had asked for.
    },
  })
  // The question carries the folder of the hook's call, not the "/p" with which the child was
  // started.
  expect(canUseTool.mock.calls[0]?.[1]).toEqual({ command: 'rm a', cwd: folder })

  // The command is unchanged here, but the answer names another folder than the question did. Such
  // an answer has to be refused.
  canUseTool.mockResolvedValue({ behavior: 'allow', updatedInput: { command: 'rm a', cwd: '/p' } })
  expect(await answer()).toMatchObject({ hookSpecificOutput: { permissionDecision: 'deny' } })
})

test('what an older program does without an answer, since this app has ended, needs consent too', async () => {
  // Holds the resolve function of the open question, so that the test decides when the person
  // answers.
  let answer = (_: ToolDecision): void => {}
  const canUseTool = vi.fn(() => new Promise<ToolDecision>((resolve) => (answer = resolve)))
  const gates = childOptions(options({ askTool: () => true, canUseTool }), { path: '', version: '2.1.325' })
  const call = { tool_name: 'Bash', tool_input: { command: 'rm a' } } as never
  // All hooks start with the same call id and none is awaited yet, so the person's question is
  // still open at the race below.
  const answers = gates.hooks?.PreToolUse?.[0]?.hooks.map((hook) => hook(call, '1', {} as never)) ?? []
  // One hook has to settle with "ask" while the person is still thinking.
  expect(await Promise.race(answers)).toMatchObject({ hookSpecificOutput: { permissionDecision: 'ask' } })

  // The program then asks again about a call that the person has already allowed.
  const edited = { command: 'rm b' }
  answer({ behavior: 'allow', updatedInput: edited })
  await Promise.all(answers)
  // The input is empty and the id is the earlier one, so the edited command can come only from the
  // decision already made for that call. The last check confirms that the person was asked once.
  expect(await gates.canUseTool?.('Bash', {}, { toolUseID: '1' } as never)).toMatchObject({
    updatedInput: edited,
  })
  expect(canUseTool).toHaveBeenCalledOnce()
})
