/*
 * Feeds raw messages of the agent program to a normalizer and compares the events that come out. A
 * normalizer keeps state between messages: it matches tool results to earlier calls, and carries
 * an error, a planned start or a piece of an answer over to the result that ends the turn. So the
 * order of the messages matters, and eventsOf creates a new normalizer for each call, which keeps
 * the cases apart. The small builders below make the messages that most cases share.
 */
import { expect, test } from 'vitest'
import type { AgentEvent } from '../agent'
import { createNormalizer } from './normalizer'

/** The events for consecutive messages of one child. */
const eventsOf = (...messages: unknown[]): AgentEvent[] => messages.flatMap(createNormalizer())

/**
 * The given fields come last, so a case can turn this success into a failure.
 */
const result = (fields: object) => ({ type: 'result', subtype: 'success', is_error: false, ...fields })
/**
 * Has neither a message id nor a parent call; cases about split answers or sub-agents add these
 * themselves.
 */
const says = (...content: object[]) => ({ type: 'assistant', message: { role: 'assistant', content } })
const calls = (id: string, name: string, input: object = {}) => ({ type: 'tool_use', id, name, input })
const gives = (ids: string[], tool_use_result?: unknown) => ({
  type: 'user',
  message: {
    role: 'user',
    content: ids.map((id) => ({ type: 'tool_result', tool_use_id: id, content: 'ok' })),
  },
  tool_use_result,
})

test('tells an ordinary turn', () => {
  // The message ids cover different fates: m1 is queued, started and completed, m3 is cancelled,
  // and m4 is completed without ever having started. The init message has one server without a
  // status, one without a name, and one command more than is passed on.
  const events = eventsOf(
    { type: 'system', subtype: 'session_state_changed', state: 'running' },
    { type: 'command_lifecycle', command_uuid: 'm1', state: 'queued' },
    { type: 'command_lifecycle', command_uuid: 'm1', state: 'started' },
    { type: 'command_lifecycle', command_uuid: 'm3', state: 'cancelled' },
    { type: 'command_lifecycle', command_uuid: 'm4', state: 'completed' },
    { type: 'command_lifecycle', command_uuid: 'm1', state: 'completed' },
    {
      type: 'system',
      subtype: 'init',
      session_id: 's1',
      tools: ['Task', 'Bash'],
      mcp_servers: [{ name: 'widgets', status: 'connected', source: 'dynamic' }, { name: 'new' }, {}],
      slash_commands: Array.from({ length: 501 }, (_, i) => `c${i}`),
    },
    {
      type: 'assistant',
      message: {
        role: 'assistant',
        content: [
          { type: 'text', text: 'Writing.' },
          { type: 'tool_use', id: 'toolu_1', name: 'Write', input: { file_path: 'a.txt', content: 'x' } },
        ],
        usage: { input_tokens: 11792, cache_read_input_tokens: 8, output_tokens: 1 },
      },
      parent_tool_use_id: null,
    },
    { type: 'system', subtype: 'session_state_changed', state: 'requires_action' },
    gives(['toolu_1']),
    result({ result: 'Done.', user_message_uuid: 'm2', user_message_uuids: ['m1'] }),
    { type: 'system', subtype: 'session_state_changed', state: 'idle' },
  )
  // Being queued gives no event, and completion gives one only for m4, since m1 was already picked
  // up. The context is 11792 + 8 = 11800 tokens: cached input counts, the output token does not. A
  // server without a name is dropped and a missing status becomes "unknown". The file is told
  // after its tool result, not at the call, because only then is it clear that the edit took
  // place. Waiting for the person ("requires_action") gives no event.
  expect(events).toEqual([
    { kind: 'running' },
    { kind: 'picked-up', id: 'm1' },
    { kind: 'withdrawn', id: 'm3' },
    { kind: 'read-before', id: 'm4' },
    {
      kind: 'init',
      providerSessionId: 's1',
      servers: [
        { name: 'widgets', status: 'connected' },
        { name: 'new', status: 'unknown' },
      ],
      tools: ['Task', 'Bash'],
      commands: expect.objectContaining({ length: 500 }),
    },
    { kind: 'context', tokens: 11800 },
    { kind: 'assistant-text', text: 'Writing.' },
    {
      kind: 'activity',
      tool: { name: 'Write', input: { file_path: 'a.txt', content: 'x' } },
    },
    { kind: 'tools-done' },
    { kind: 'file-touched', path: 'a.txt' },
    { kind: 'result', ok: true, text: 'Done.', error: null, resetsAt: null, answers: ['m2', 'm1'] },
    { kind: 'idle' },
  ])
})

test('tells the files that were changed: of sub-agents too, as the person named them, and none that was declined', () => {
  const edit = says(calls('a', 'Edit', { file_path: 'a.txt' }))
  const sub = { parent_tool_use_id: 'toolu_9' }
  const changed = { kind: 'file-touched', path: 'a.txt' }
  // For a sub-agent the changed file is the only event; its tool activity is not told as that of
  // the main agent.
  expect(eventsOf({ ...edit, ...sub }, { ...gives(['a']), ...sub })).toEqual([changed])
  // The path in the tool's result wins over the path in the call.
  expect(eventsOf(edit, gives(['a'], { filePath: 'b.txt' }))).toContainEqual({ ...changed, path: 'b.txt' })
  // A declined call comes back as a result with is_error, so the file of the call must not be told
  // as changed.
  const content = [{ type: 'tool_result', tool_use_id: 'a', content: 'not today', is_error: true }]
  expect(eventsOf(edit, { type: 'user', message: { content } })).not.toContainEqual(changed)
})

test('a usage limit colours the result of its own turn only', () => {
  const notice = "You've hit your 5-hour limit · resets 5:29am (UTC)"
  // The event gives the reset time in seconds, and it is told in milliseconds: 1798262999 becomes
  // 1798262999000. The second result fails for another reason and must not inherit the limit.
  const events = eventsOf(
    {
      type: 'rate_limit_event',
      rate_limit_info: { status: 'rejected', resetsAt: 1798262999, rateLimitType: 'five_hour' },
    },
    { ...says({ type: 'text', text: notice }), error: 'rate_limit' },
    result({ is_error: true, result: notice, terminal_reason: 'api_error' }),
    result({ subtype: 'error_during_execution', is_error: true }),
  )
  // The list must match in length too, so the notice appears only as the text of the result and
  // not as an answer of the agent.
  expect(events).toMatchObject([
    { kind: 'rate-limit', status: 'rejected', resetsAt: 1798262999000 },
    { kind: 'result', ok: false, text: notice, error: 'rate_limit', resetsAt: 1798262999000 },
    { kind: 'result', ok: false, text: '', error: null, resetsAt: null },
  ])
})

test('tells the answer for which the agent had planned the time', () => {
  const started = (more = {}) => ({ type: 'command_lifecycle', command_uuid: 'c', state: 'started', ...more })
  // Both turns have the same command id. Only the first start names a wake-up as its source, so
  // the mark has to be cleared with the result that ends the turn.
  const events = eventsOf(started({ wakeup_source: 'schedule_wakeup' }), result({}), started(), result({}))
  expect(events.flatMap((event) => (event.kind === 'result' ? [event.planned] : []))).toEqual([
    true,
    undefined,
  ])
})

test('an answer that was too long for one piece is whole, without the tries that failed', () => {
  const message = (id: string, ...words: string[]) => ({
    type: 'assistant',
    message: { id, content: words.map((text) => ({ type: 'text', text })) },
  })
  // The program itself inserts this message when an answer hits the output limit. It separates a
  // piece that is to be continued from a try that is to be replaced.
  const goOn = {
    type: 'user',
    message: { content: [{ type: 'text', text: 'Output token limit hit. Resume directly — no …' }] },
    isSynthetic: true,
  }
  const normalize = createNormalizer()
  // m2 follows m1 without a request to go on, so it replaces m1; m4 replaces m3 in the same way.
  // The request between m2 and m3 keeps m2 and makes the next piece its continuation. After the
  // result m5 starts afresh.
  const events = [
    says({ type: 'text', text: '봅니다.' }, calls('t1', 'Bash')),
    message('m1', '하나'),
    message('m2', '하나.', '둘은 끊'),
    goOn,
    message('m3', '겨'),
    message('m4', '겨도 이어져요.'),
    result({ result: '겨도 이어져요.' }),
    message('m5', '다음'),
    result({ result: '다음' }),
  ].flatMap(normalize)
  // The two text blocks of m2 are separated by an empty line, but m4 is joined directly to the
  // last one, since the limit cut it off in the middle of a word.
  const whole = '하나.\n\n둘은 끊겨도 이어져요.'
  const told = events.flatMap((event) => (event.kind === 'assistant-text' ? event.text : []))
  // Text told before the tool call is not part of the answer, so only the last two texts are
  // compared.
  expect(told.slice(-2)).toEqual([whole, '다음'])
  // The program's result holds just the last piece, yet the told result must have the whole
  // answer.
  expect(events.filter(({ kind }) => kind === 'result')).toMatchObject([{ text: whole }, { text: '다음' }])
})

test('tells once that the program tries to reach its server again', () => {
  const retry = (attempt: number, error_status: number | null = null) => ({
    type: 'system',
    subtype: 'api_retry',
    attempt,
    error_status,
  })
  // Four retries give one event. The last one has a lower attempt number and a status code, and
  // still adds none.
  expect(eventsOf(retry(1), retry(2), retry(3), retry(2, 529))).toEqual([
    { kind: 'activity', text: expect.stringContaining('다시 해 보고') },
  ])
})

test('tells that a command of the person ran, and how short it has made the context', () => {
  // The size after compaction is told (2), not the size before (9). The result has no text and no
  // turns, but still counts as a success and names the command.
  const events = eventsOf(
    { type: 'system', subtype: 'compact_boundary', compact_metadata: { pre_tokens: 9, post_tokens: 2 } },
    result({ result: '', num_turns: 0, local_command: 'compact' }),
  )
  expect(events).toMatchObject([
    { kind: 'context', tokens: 2 },
    { ok: true, text: '', command: 'compact' },
  ])
})

// The order of the checks in failureText decides several rows. A 402 is recognised by its text
// although its code is "unknown", and the spending limit is found before the code is looked at.
// "API Error: 529" fits the pattern for a 5xx answer, while the connection and certificate errors
// have no such number and go on to companyTroubleIn or the general connection text. The unknown
// field fits nothing and is passed on unchanged.
test.each([
  [
    'server_error',
    'API Error: 529 Overloaded. This is a server-side issue, usually temporary',
    /^Claude 서버가/,
  ],
  [
    'server_error',
    "API Error: Can't reach the API server — check your internet or DNS (ENOTFOUND)",
    /인터넷/,
  ],
  [
    'server_error',
    'API Error: Unable to connect to API: SSL certificate verification failed (UNABLE_TO_VERIFY_LEAF_SIGNATURE). If it is a TLS-inspecting corporate proxy or a gateway signed by a private CA, set NODE_EXTRA_CA_CERTS',
    /루트 인증서/,
  ],
  ['authentication_failed', 'API Error: 403 차단 안내', /막고 있어요/],
  ['billing_error', 'Credit balance is too low', /크레딧/],
  ['unknown', 'API Error: 402 There is an issue with your billing.', /크레딧/],
  [
    'unknown',
    'API Error: 400 You have reached your specified API usage limits. You will regain access on 2027-01-01 at 00:00 UTC.',
    /2027-01-01부터/,
  ],
  [
    'rate_limit',
    'API Error: Server is temporarily limiting requests (not your usage limit) · Rate limited',
    /잠시 뒤/,
  ],
  [
    'rate_limit',
    'API Error: Usage credits required for 1M context · turn on usage credits at https://claude.ai/settings/usage',
    /추가 사용량/,
  ],
  ['invalid_request', 'Autocompact is thrashing: the context refilled to the limit', /나누어 읽으라고/],
  ['invalid_request', 'Prompt is too long · the request is ~210000 tokens', /너무 길어서/],
  ['invalid_request', 'Request too large (max 32MB).', /너무 길어서/],
  [
    'invalid_request',
    "There's an issue with the selected model (claude-x). It may not exist or you may not have access to it.",
    /Claude 모델을/,
  ],
  ['invalid_request', 'API Error: 400 unknown field', /^API Error: 400 unknown field/],
  ['invalid_request', "API Error: Opus 5.6's safeguards flagged this message", /거절했어요/],
  [
    'max_output_tokens',
    "API Error: Claude's response exceeded the 128000 output token maximum.",
    /길이 한도/,
  ],
])('tells of a failure %j with %j: %s', (error, said, told) => {
  // The code is only in the assistant message and the result repeats just the text, so the code
  // must be remembered until the result arrives.
  const failure = { ...says({ type: 'text', text: said }), error }
  const events = eventsOf(failure, result({ is_error: true, result: said }))
  // Even the "rate_limit" rows end as "other": their texts start with "API Error: ", which a
  // used-up allowance does not. The failed message gives no event of its own.
  expect(events).toMatchObject([{ ok: false, text: expect.stringMatching(told), error: 'other' }])
})

test('tells when the conversation to resume is gone', () => {
  const gone = {
    type: 'result',
    subtype: 'error_during_execution',
    is_error: true,
    num_turns: 0,
    errors: ['No conversation found with session ID: 11111111-1111-4111-8111-111111111111'],
    startup_failure_reason: 'resume_target_not_found',
  }
  expect(eventsOf(gone)).toMatchObject([{ ok: false, transcriptGone: true }])
  // The same failure after a turn is not told as a missing transcript, so the reason alone is not
  // enough: no turn may have run.
  expect(eventsOf({ ...gone, num_turns: 1 })[0]).not.toHaveProperty('transcriptGone')
})

test('tells background tasks, sub-agents and workflows', () => {
  const system = (subtype: string, fields: object) => ({ type: 'system', subtype, ...fields })
  // Used for two starts that differ in id and in "ambient", so that only this flag can explain why
  // the second is not told.
  const agent = {
    task_type: 'local_agent',
    description: 'Small job',
    subagent_type: 'general-purpose',
    prompt: 'ping',
  }
  // Tasks marked as ambient and entries without an id are left out. The workflow's second agent
  // has no label, no agent id and a phase index of 0, and its error is one character longer than
  // is told.
  const events = eventsOf(
    system('background_tasks_changed', { tasks: [{ task_id: 'b1' }, { task_id: 'b2', ambient: true }, {}] }),
    system('task_started', { task_id: 'a612', session_id: 's1', ...agent }),
    system('task_started', { task_id: 'a613', ambient: true, ...agent }),
    system('task_started', {
      task_id: 'w5sl',
      run_id: '0my3',
      task_type: 'local_workflow',
      workflow_name: 'Check',
    }),
    system('task_progress', {
      task_id: 'w5sl',
      workflow_progress: [
        { type: 'workflow_phase', index: 1, title: 'One' },
        {
          type: 'workflow_agent',
          label: 'a1',
          phaseIndex: 1,
          agentId: 'a796',
          state: 'done',
          resultPreview: 'ok',
        },
        { type: 'workflow_agent', phaseIndex: 0, state: 'watchdog_stall', error: 'x'.repeat(201) },
      ],
    }),
    system('task_started', { task_id: 'shell', task_type: 'local_bash' }),
    system('task_notification', { task_id: 'shell', status: 'completed' }),
    system('task_notification', { task_id: 'a612', status: 'killed' }),
  )
  // Phases count from 1 in the message and from 0 in the event, so index 1 becomes 0 and index 0
  // becomes null. The 201 characters of the error are cut to 200 and an ellipsis. The shell gives
  // no start but does give an end, so whoever reads these events must accept an end for an id that
  // was never announced.
  expect(events).toEqual([
    { kind: 'background', ids: ['b1'] },
    {
      kind: 'subagent-started',
      id: 'a612',
      title: 'Small job',
      agentType: 'general-purpose',
      prompt: 'ping',
      providerSessionId: 's1',
    },
    { kind: 'workflow-started', id: 'w5sl', runId: '0my3', name: 'Check', description: '' },
    {
      kind: 'workflow-progress',
      id: 'w5sl',
      phases: [{ title: 'One' }],
      agents: [
        { label: 'a1', phase: 0, state: 'done', model: null, result: 'ok' },
        { label: '', phase: null, state: 'failed', model: null, result: `${'x'.repeat(200)}…` },
      ],
      agentIds: ['a796'],
    },
    { kind: 'subagent-ended', id: 'shell', status: 'done' },
    { kind: 'subagent-ended', id: 'a612', status: 'stopped' },
  ])
})

test('reads the todo list from a result only when it is clear whose it is', () => {
  const created = { task: { id: '1', subject: 'Milk' } }
  const todos = (...messages: unknown[]) => eventsOf(...messages).filter(({ kind }) => kind === 'todos')
  const one = says(calls('t1', 'TaskCreate'))
  // Says only that the list has changed in some way, without telling how.
  const touched = { kind: 'todos', op: { type: 'touched' } }

  expect(todos(one, gives(['t1'], created))).toEqual([
    { kind: 'todos', op: { type: 'create', id: '1', subject: 'Milk' } },
  ])
  const two = says(calls('t1', 'TaskCreate'), calls('t2', 'TaskUpdate'))
  // Both calls are answered in one message with a single tool_use_result, so it is credited to
  // neither, and each call is told as a mere change.
  expect(todos(two, gives(['t1', 't2'], created))).toEqual([touched, touched])
  const bySubagent = {
    ...says(calls('t1', 'TaskCreate'), calls('t2', 'TaskList')),
    parent_tool_use_id: 'toolu_9',
  }
  // The result of a sub-agent's call is not taken as the main list: its new task is not told as
  // created, and its empty list does not replace anything.
  expect(todos(bySubagent, gives(['t1'], created), gives(['t2'], { tasks: [] }))).toEqual([touched])
})

test('gives the results of tool-server calls, and forgets calls that never end', () => {
  const call = (i: number) => says(calls(`t${i}`, 'mcp__widgets__show', { i }))
  const results = (...messages: unknown[]) =>
    eventsOf(...messages).filter(({ kind }) => kind === 'mcp-result')
  const event = { kind: 'mcp-result', id: 't1', tool: 'mcp__widgets__show', input: { i: 1 }, isError: false }

  const structured = { content: 'x', structuredContent: { a: 1 } }
  // The second result for t1 gives nothing, since a call is forgotten once it has been answered.
  expect(results(call(1), gives(['t1'], structured), gives(['t1']))).toEqual([
    { ...event, result: structured },
  ])
  // A result that is a bare list is not passed on as it is: the event always gets an object, here
  // with the text as its content.
  expect(results(call(1), gives(['t1'], [{ type: 'text', text: 'ok' }]))).toEqual([
    { ...event, result: { content: 'ok' } },
  ])
  // These are the calls t0 to t50. The oldest is dropped while the 50 after it are kept, so calls
  // without an answer cannot pile up.
  const many = Array.from({ length: 51 }, (_, i) => call(i))
  expect(results(...many, gives(['t0']), gives(['t1']))).toMatchObject([{ id: 't1' }])
})

test('takes no harm from messages it does not know', () => {
  const odd = [
    null,
    'text',
    [],
    { type: 'stream_event' },
    { type: 'assistant', message: { content: 'text' } },
  ]
  // An init message without a session id gives no event either.
  expect(eventsOf(...odd, { type: 'user', message: null }, { type: 'system', subtype: 'init' })).toEqual([])
  const failing = {
    type: 'assistant',
    // A getter throws only when the normalizer reads the message, so the error arises inside it
    // and has to be caught there.
    get message() {
      throw new Error('cannot be told')
    },
  }
  expect(eventsOf(failing)).toEqual([])
})
