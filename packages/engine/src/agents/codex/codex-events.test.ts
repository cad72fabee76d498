/*
 * Feeds hand-made Codex notifications to a mapper and checks the agent events that come back. The
 * mapper keeps state between calls, so the order inside a test matters: messages and pictures are
 * reported first, and the end of the turn then builds the answer from them. Approval tests pass
 * the mapper's `fileChangePaths` to `codexApproval`, which looks up the files of a change that was
 * announced before. The last two tests need no mapper.
 */
import { expect, test } from 'vitest'
import { shownAs } from '../shown-as'
import { codexApproval } from './codex-approval'
import { codexEvents } from './codex-events'

/**
 * Thread 't1' is the mapper's own. Any other thread id, such as 't2', counts as a sub-agent.
 */
const started = (item: object, threadId = 't1') => ['item/started', { threadId, item }] as const
const said = (text: string, phase: string | null, threadId = 't1') =>
  ['item/completed', { threadId, item: { type: 'agentMessage', text, phase } }] as const
/**
 * The async delivery outweighs the phase: although marked as final, such a message is put before
 * the answer and is never chosen as the answer itself.
 */
const asked = (text: string) =>
  [
    'item/completed',
    { threadId: 't1', item: { type: 'agentMessage', text, phase: 'final_answer', delivery: 'async' } },
  ] as const
const ended = (turn: object, threadId = 't1') => ['turn/completed', { threadId, turn }] as const

const mapper = () => codexEvents('t1')
const activity = (name: string, input: object) => ({
  kind: 'activity',
  tool: { name, input },
})

test('shows commands, tools and each file that is changed, of sub-agents too', () => {
  const { onNotification } = mapper()
  // The second change has no path, so no event may come from it. The first is a move and touches
  // two files: an edit of '/a' and a write of '/b'.
  const changes = [{ path: '/a', kind: { type: 'update', move_path: '/b' } }, { kind: 'add' }]
  const changed = (status: string) =>
    onNotification('item/completed', { threadId: 't2', item: { type: 'fileChange', status, changes } })
  // Arguments that are no object, here 'x', become an empty input. The declined change and the
  // reasoning step add nothing to the list.
  expect([
    ...onNotification(...started({ type: 'commandExecution', command: 'ls', commandActions: [] })),
    ...onNotification(...started({ type: 'mcpToolCall', server: 'ui', tool: 'show', arguments: 'x' }, 't2')),
    ...onNotification(...started({ type: 'fileChange', id: 'c1', changes })),
    ...changed('declined'),
    ...onNotification(...started({ type: 'reasoning' })),
  ]).toEqual([
    activity('Bash', { command: 'ls' }),
    activity('mcp__ui__show', {}),
    activity('Edit', { file_path: '/a' }),
    activity('Write', { file_path: '/b' }),
  ])
  // The earlier declined notification already removed the change from the mapper. The paths are
  // still reported because they are read from the completed item itself.
  expect(changed('completed')).toEqual([
    { kind: 'file-touched', path: '/a' },
    { kind: 'file-touched', path: '/b' },
  ])
})

// Columns: the case, the messages during the turn, the phases of the messages listed only when the
// turn ends, and the answer. In the row with 'b\n\nc', 'b' was sent early and is kept, 'c' is the
// last unmarked message, and 'a' is dropped.
test.each([
  ['its final answer', [said('a', 'final_answer'), said('b', 'commentary')], [], 'a'],
  ['a final answer that came only now', [said('b', null)], ['final_answer'], 'listed'],
  [
    'its last message where none is marked',
    [said('a', null), said('b', null), said('c', 'commentary')],
    [],
    'b',
  ],
  ['nothing', [said('a', 'commentary')], [], ''],
  ['what it asked on its way, and its answer', [said('a', null), asked('b'), said('c', null)], [], 'b\n\nc'],
  ['all pieces of it', [said('a', 'partial_answer'), said('b', 'final_answer')], [], 'a\n\nb'],
  ['none of a sub-agent', [said('a', null), said('b', 'final_answer', 't2')], [], 'a'],
])('a turn answers with %s', (_, messages, phases, text) => {
  const { onNotification } = mapper()
  // The start of the turn must discard this message. Otherwise the row that has only commentary
  // would answer with it instead of with nothing.
  onNotification(...said('of the turn before', 'final_answer'))
  expect(onNotification('turn/started', { threadId: 't1' })).toEqual([{ kind: 'running' }])
  for (const message of messages) onNotification(...message)
  // The end of a sub-agent's turn gives no result and must leave the collected messages alone, as
  // the real end below still needs them.
  expect(onNotification(...ended({ status: 'completed' }, 't2'))).toEqual([])
  const items = phases.map((phase) => ({ type: 'agentMessage', text: 'listed', phase }))
  expect(onNotification(...ended({ status: 'completed', items }))).toMatchObject([{ ok: true, text }])
})

// All three texts end in the same polite request form and have no question mark. Only the first,
// which asks the person to log in, needs an action that Codex waits for; the others ask for
// patience or to leave the computer on.
test.each([
  ['브라우저에서 로그인해 주세요.', true],
  ['빌드가 아직 돌고 있어요. 잠시만 기다려 주세요.', false],
  ['변환하는 동안 컴퓨터를 끄지 말아 주세요.', false],
])('%j waits for the person: %s', (told, waits) => {
  const { onNotification, question } = mapper()
  onNotification(...asked(told))
  expect(question()).toBe(waits ? told : '')
})

// The angle brackets keep a path with a space in one piece, and backslashes of a Windows path
// become slashes. An answer that already shows a picture gets no second one.
test.each([
  ['그렸어요', '/home/kim/.codex/a b.png', '그렸어요\n\n![그림](</home/kim/.codex/a b.png>)'],
  ['', 'C:\\Users\\kim\\a.png', '![그림](<C:/Users/kim/a.png>)'],
  ['![라테](latte.png)', '/home/kim/.codex/a.png', '![라테](latte.png)'],
])('the answer %j to a wish for a picture shows it', (answer, savedPath, text) => {
  const { onNotification } = mapper()
  const drawn = { type: 'imageGeneration', savedPath }
  expect(onNotification('item/completed', { threadId: 't1', item: drawn })).toEqual([
    { kind: 'file-touched', path: savedPath },
  ])
  onNotification(...said(answer, null))
  expect(onNotification(...ended({ status: 'completed' }))).toMatchObject([{ ok: true, text }])
})

/**
 * The reason is cut out between the status text and the address: for 403 and 'No permission', just
 * 'No permission' is left.
 */
const refusedWith = (httpStatusCode: number, why: string) => ({
  message: `unexpected status ${httpStatusCode} Refused: ${why}, url: http://127.0.0.1:1/v1/responses`,
  codexErrorInfo: { httpConnectionFailed: { httpStatusCode } },
})

// A refusal is recognised before the connection error is looked at, so 404 and 403 with a reason
// do not count as a busy server. Without a reason, the status decides: 502 means that a server
// answered, while null means that there was no connection.
test.each([
  [{ message: 'no' }, 'no'],
  ['no', 'no'],
  [null, ''],
  [{ message: 'limit at 3 PM', codexErrorInfo: 'usageLimitExceeded' }, /한도에 닿았어요.*3 PM/s],
  [{ message: 'high demand', codexErrorInfo: 'serverOverloaded' }, /^GPT 서버가/],
  [{ message: '502', codexErrorInfo: { httpConnectionFailed: { httpStatusCode: 502 } } }, /^GPT 서버가/],
  [refusedWith(404, 'The model `gpt-9` does not exist or you do not have access to it.'), /GPT 모델을/],
  [refusedWith(403, 'Country, region, or territory not supported'), /접속한 나라/],
  [
    { message: '{"error":{"message":"Your prompt was flagged as potentially violating our policy"}}' },
    /거절/,
  ],
  [refusedWith(403, 'No permission'), /받지 않았어요.*\n\nNo permission$/],
  [{ message: '401', codexErrorInfo: { httpConnectionFailed: { httpStatusCode: 401 } } }, /다시 로그인/],
  [{ message: 'dns', codexErrorInfo: { httpConnectionFailed: { httpStatusCode: null } } }, /인터넷 연결/],
])('a turn that fails with %j says %j', (error, text) => {
  expect(mapper().onNotification(...ended({ status: 'failed', error }))).toMatchObject([
    { ok: false, text: text instanceof RegExp ? expect.stringMatching(text) : text },
  ])
})

test('Codex waits for the network for as long as it takes, which is told once in a turn', () => {
  const { onNotification } = mapper()
  const retry = () => onNotification('error', { threadId: 't1', willRetry: true, error: { message: 'x' } })
  expect([retry(), retry()]).toMatchObject([
    [{ kind: 'activity', text: expect.stringContaining('네트워크') }],
    [],
  ])
  // A new turn resets the mark, so the next retry is told again.
  onNotification('turn/started', { threadId: 't1' })
  expect(retry()).toHaveLength(1)
})

test('a change of files is asked by the files that are known', () => {
  const { onNotification, fileChangePaths } = mapper()
  const plan = (params: object) =>
    codexApproval('item/fileChange/requestApproval', params, fileChangePaths, '/p')
  const edit = (file_path: string) => ({ tool: 'Edit', input: { file_path } })
  const write = (file_path: string) => ({ tool: 'Write', input: { file_path } })

  // The change starts in a sub-agent's thread, yet its files are known: changes of all threads are
  // stored by item id.
  onNotification(
    ...started({ type: 'fileChange', id: 'known', changes: [{ path: '/a', kind: 'add' }] }, 't2'),
  )
  // One of the two changes has no path, so an empty list is stored instead of half of the files.
  onNotification(...started({ type: 'fileChange', id: 'partly', changes: [{ path: '/a' }, {}] }))
  expect(plan({ itemId: 'known' })).toEqual({ kind: 'ask', calls: [write('/a')] })
  // Files named in the request itself win over the stored ones: '/a' does not appear here.
  expect(plan({ callId: 'known', fileChanges: { b: { type: 'update', move_path: 'c' } } })).toEqual({
    kind: 'ask',
    calls: [edit('b'), write('c')],
  })
  // The rules cannot judge this change, so the person is asked.
  expect(plan({ itemId: 'partly' })).toEqual({
    kind: 'ask',
    calls: [{ tool: 'Edit', input: {}, alwaysAsk: true }],
  })
  // A request for a whole folder puts that folder first and makes every call ask, including the
  // one for the known file.
  expect(plan({ itemId: 'known', grantRoot: '/r' })).toEqual({
    kind: 'ask',
    calls: [edit('/r'), write('/a')].map((call) => ({ ...call, alwaysAsk: true })),
  })
  // Without a status no file counts as touched, but the entry is removed all the same.
  onNotification('item/completed', { item: { type: 'fileChange', id: 'known' } })
  expect(fileChangePaths('known')).toBeUndefined()
})

// Each kind carries the same text differently: as the new content, as the removed text, or as a
// diff. A move gives two calls, and both hold the diff.
test.each([
  [{ type: 'add' }, [{ content: 'told' }]],
  [{ type: 'delete' }, [{ deleted: true, old_string: 'told', new_string: '' }]],
  [{ type: 'update', move_path: '/b' }, [{ diff: 'told' }, { diff: 'told' }]],
])('the question about a change %j holds its text', (kind, inputs) => {
  const { onNotification, fileChangePaths } = mapper()
  onNotification(...started({ type: 'fileChange', id: 'a', changes: [{ path: '/a', kind, diff: 'told' }] }))
  expect(
    codexApproval('item/fileChange/requestApproval', { itemId: 'a' }, fileChangePaths, '/p'),
  ).toMatchObject({
    calls: inputs.map((input) => ({ input })),
  })
})

test('tool servers of the application are shown under their own names', () => {
  const servers = [{ display: 'pelmoria-ui', name: 'pelmoria-ui-a1b2c3', url: '' }]
  const call = (name: string) => ({ kind: 'activity', tool: { name, input: {} } }) as const
  expect(shownAs(call('mcp__pelmoria-ui-a1b2c3__show'), servers)).toEqual(call('mcp__pelmoria-ui__show'))
  expect(shownAs(call('mcp__other__show'), servers)).toEqual(call('mcp__other__show'))
})

test('a command in another folder is judged with that folder', () => {
  const plan = (cwd: string) =>
    codexApproval('item/commandExecution/requestApproval', { command: 'ls', cwd }, () => undefined, '/p')
  // The folder is left out of the input when it equals the project's '/p'.
  expect(plan('/p')).toEqual({ kind: 'ask', calls: [{ tool: 'Bash', input: { command: 'ls' } }] })
  expect(plan('/q')).toMatchObject({ calls: [{ input: { command: 'ls', cwd: '/q' } }] })
})
