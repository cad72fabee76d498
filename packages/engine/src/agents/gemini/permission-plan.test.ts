/*
 * Permission requests go through `acpPermission` as plain objects, and the tests compare the plan
 * that comes back: a question under a tool name and input, or immediate approval of a gateway
 * tool. `plan` fixes the session, gateway and folder, so a case gives just the call and, where it
 * matters, the options. One table uses `acpCall` directly because the platform has to vary there.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../testing/temp-db'
import { acpCall } from './mapped-call'
import { acpPermission } from './permission-plan'

/**
 * The lasting approval comes first on purpose: code that simply took the first option would return
 * `proceed_always`, and the expected `proceed_once` would not match.
 */
const OPTIONS = [
  { optionId: 'proceed_always', kind: 'allow_always' },
  { optionId: 'proceed_once', kind: 'allow_once' },
  { optionId: 'cancel', kind: 'reject_once' },
]
/**
 * `Pelmoria-ui` in the table below is not in this list. It begins like one of our names in a
 * different letter case, so `acpCall` marks it `alwaysAsk`.
 */
const GATEWAY = ['pelmoria-ui-a1b2c3']

/**
 * The folder contains brackets and ends in a slash, while `HERE` names it without the slash. Both
 * must count as the same folder, or the plain `ls -la` would always be asked.
 */
const plan = (toolCall: object, options: object[] = OPTIONS) =>
  acpPermission({ sessionId: 's1', toolCall, options }, GATEWAY, '/work/[a] p/')

const inFolder = (text: string) => [{ type: 'content', content: { type: 'text', text } }]
/**
 * The description has brackets of its own, so the last bracket does not mark the end of the
 * folder. For `[in sub] (List [it])`, `acpCall` drops everything from `] (` on and resolves `sub`
 * to `/work/[a] p/sub`.
 */
const HERE = inFolder('[current working directory /work/[a] p] (List [it])')
/**
 * `more` is spread last so that a case can replace `content`. With an empty list nothing says
 * where the command runs, and the person must be asked.
 */
const execute = (title: string, more: object = {}) => ({ kind: 'execute', title, content: HERE, ...more })
/**
 * Paths may be of any type: the 7 in the half-named edit is no readable path, so only `/a` remains
 * and the call is always asked.
 */
const at = (...paths: unknown[]) => ({ locations: paths.map((path) => ({ path })) })

test.each<[string, object, tool: string, input: object, alwaysAsk?: true]>([
  ['a command', execute('ls -la'), 'Bash', { command: 'ls -la' }],
  [
    'a command that is told apart',
    execute('List…', { rawInput: { command: 'ls' } }),
    'Bash',
    { command: 'ls' },
  ],
  ['a cut command', execute('touch a...'), 'Bash', { command: 'touch a...' }, true],
  ['a command of two lines', execute('ls\nrm x'), 'Bash', { command: 'ls\nrm x' }, true],
  [
    'a command elsewhere',
    execute('ls', { content: inFolder('[in sub] (List [it])') }),
    'Bash',
    { command: 'ls', cwd: '/work/[a] p/sub' },
    true,
  ],
  ['a command somewhere', execute('ls', { content: [] }), 'Bash', { command: 'ls' }, true],
  [
    'an edit',
    {
      kind: 'edit',
      title: 'Writing to a.txt',
      ...at('/p/a.txt'),
      content: [{ type: 'diff', path: '/p/a.txt' }],
    },
    'Edit',
    { file_path: '/p/a.txt' },
  ],
  ['two edits', { kind: 'edit', ...at('/a', '/b') }, 'Edit', { file_path: '/a', paths: ['/a', '/b'] }, true],
  ['a half-named edit', { kind: 'edit', ...at('/a', 7) }, 'Edit', { file_path: '/a', paths: ['/a'] }, true],
  ['a move', { kind: 'move', ...at('/a') }, 'Edit', { file_path: '/a', paths: ['/a'] }, true],
  ['a deletion of nothing', { kind: 'delete' }, 'Edit', {}, true],
  [
    'a fetch',
    { kind: 'fetch', title: 'Read "https://a.kr/x" (http://b.kr)', rawInput: { url: 'https://a.kr/x' } },
    'WebFetch',
    { url: 'https://a.kr/x', urls: ['https://a.kr/x', 'http://b.kr'] },
    true,
  ],
  ['a search', { kind: 'search', title: "'x'", rawInput: { query: 'x' } }, 'Grep', { pattern: 'x' }, true],
  [
    'a search of the web',
    { kind: 'search', toolCallId: 'google_web_search__1', title: 'Searching the web for: "환율"' },
    'WebSearch',
    { query: '환율' },
    true,
  ],
  ['something else', { kind: 'think', title: 'Hm' }, 'AcpTool', { kind: 'think', title: 'Hm' }, true],
  [
    'a tool that names itself like a server',
    { kind: 'other', title: 'show (widgets MCP Server)', toolCallId: 'x__mcp_widgets_1' },
    'AcpTool',
    { kind: 'other', title: 'show (widgets MCP Server)' },
    true,
  ],
  [
    "a tool of the person's own server",
    {
      kind: 'other',
      title: 'show (widgets MCP Server)',
      toolCallId: 'mcp_widgets_show__1',
      content: inFolder('{"a":1}'),
    },
    'mcp__widgets__show',
    { a: 1 },
  ],
  [
    'a server that poses as ours',
    {
      kind: 'other',
      title: 'show_ui(a: 1)',
      toolCallId: 'mcp_Pelmoria-ui_show_ui__1',
      content: inFolder('[1]'),
    },
    'mcp__Pelmoria-ui__show_ui',
    {},
    true,
  ],
])('%s is asked as a call that the rules know', (_, toolCall, tool, input, alwaysAsk) => {
  const asked = { kind: 'ask', tool, input, allowId: 'proceed_once', rejectId: 'cancel' }
  // An unexpected `alwaysAsk: true` fails this comparison, so rows without the marker also prove
  // that the rules may decide.
  expect(plan(toolCall)).toEqual({ ...asked, ...(alwaysAsk && { alwaysAsk }) })
})

// `git status` has only plain characters and stays a Bash command even on Windows. The backslash
// in `config\.env` makes the difference there, but not on Linux.
test.each([
  ['git status', 'win32', 'Bash'],
  ['type config\\.env', 'win32', 'PowerShell'],
  ['type config\\.env', 'linux', 'Bash'],
] as const)('the command %s on %s is one for %s', (command, platform, tool) => {
  const call = acpCall(execute(command), '/work/[a] p', platform)
  expect([call.tool, call.input]).toEqual([tool, { command }])
})

// `callOf` gives `ExitPlanMode` an empty input. The expected text stands only in the file, which
// must therefore exist before the request is planned.
test('a plan is asked with what it says, though the program names only its file', () => {
  const plans = join(tempFolder(), 'plans')
  mkdirSync(plans)
  writeFileSync(join(plans, 'tidy.md'), '# 정리\n1. 지우기')
  const title = `Requesting plan approval for: ${join(plans, 'tidy.md')}`
  expect(plan({ kind: 'other', title, toolCallId: 'exit_plan_mode__exit_plan_mode_1_0' })).toMatchObject({
    tool: 'ExitPlanMode',
    input: { plan: '# 정리\n1. 지우기' },
    alwaysAsk: true,
  })
})

// All titles share one call id and must lead to the same approval. `Hello (you)` puts parentheses
// inside an argument, where they must not be taken for the older form's server name.
test.each([
  ['up to 0.61', { title: 'show_ui (pelmoria-ui-a1b2c3 MCP Server)' }],
  ['since 0.62', { title: 'show_ui(title: Hello (you))' }],
  ['without arguments', { title: 'show_ui' }],
  [
    'in so many words',
    { title: 'Cards', _meta: { 'gemini-cli': { mcp: { server_name: GATEWAY[0], tool_name: 'show_ui' } } } },
  ],
])('the gateway asks by itself: a title as %s', (_, call) => {
  const id = 'mcp_pelmoria-ui-a1b2c3_show_ui__mcp_pelmoria-ui-a1b2c3_show_ui_1798259831796_0'
  const toolCall = { kind: 'other', toolCallId: id, ...call }
  expect(plan(toolCall)).toEqual({ kind: 'allow-gateway', allowId: 'proceed_once' })
  // Options that would also allow later calls are never chosen.
  expect(plan(toolCall, OPTIONS.slice(0, 1))).toMatchObject({ kind: 'ask', alwaysAsk: true })
})
