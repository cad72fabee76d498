/*
 * Runs startCodexChild against a program whose answers come from a table, and checks what the
 * child sends to it and reports to its user. `open` joins the two, collects the events in the
 * background and returns helpers to read them; a test then speaks for Codex through `say`,
 * `program.say` and `program.ask`. The timeouts are faked, so limits of seconds or minutes pass by
 * advancing the clock, whereas `settle` lets pending promises run without moving that clock. A
 * test therefore settles after each step before it looks at the outcome.
 */
import type { SpawnOptions } from 'node:child_process'
import { setImmediate as settled } from 'node:timers/promises'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { type Answers, ScriptedProgram } from '../../../testing/scripted-program'
import type { AgentChildOptions, AgentEvent, ToolDecision } from '../agent'
import { RpcError } from '../rpc'
import { type CodexChildDeps, startCodexChild } from './codex-child'
import { CODEX_COPY, CODEX_NOTE } from './texts'

// These tests replace Codex by a scripted program, for events that are rare, late or impossible with the real one.

beforeEach(() => {
  // Only these two are faked: `settle` needs the real setImmediate.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
})

afterEach(() => {
  vi.useRealTimers()
})

/**
 * Returns a handler for the table of answers that makes a request fail with this error.
 */
const fail = (code: number, message: string) => () => {
  throw new RpcError(code, message)
}

/**
 * By default the start and each turn are accepted, and every tool is allowed. A test replaces only
 * the answers, options or dependencies that it is about.
 */
const open = (
  answers: Answers = {},
  options: Partial<AgentChildOptions> = {},
  deps: Partial<CodexChildDeps> = {},
) => {
  // The first turn gets the id u1, which `completed` uses too, and the next one u2.
  let turns = 0
  let spawned: SpawnOptions = {}
  const program = new ScriptedProgram({
    initialize: () => ({ userAgent: 'pelmoria/0.177.3 (Debian 12.0.0; x86_64)' }),
    'config/read': () => ({ config: {} }),
    'thread/start': () => ({ thread: { id: 't1' }, approvalPolicy: 'untrusted' }),
    'thread/resume': ({ threadId }) => ({ thread: { id: threadId }, approvalPolicy: 'untrusted' }),
    'turn/start': () => ({ turn: { id: `u${++turns}` } }),
    'turn/interrupt': () => ({}),
    'thread/backgroundTerminals/clean': () => ({}),
    ...answers,
  })
  const child = startCodexChild(
    { cwd: '/p', canUseTool: async () => ({ behavior: 'allow' }), ...options },
    {
      launch: { command: 'codex', args: ['first'] },
      env: {},
      // Catches the options on their way to the program, to show the environment that the child
      // hands over.
      start: (command, args, options) => {
        spawned = options
        return program.start(command, args, options)
      },
      ...deps,
    },
  )
  const events: AgentEvent[] = []
  let over = false
  // Reads alongside the test. `over` becomes true only when the stream of events ends, not when
  // the child is merely idle.
  void (async () => {
    for await (const event of child.events) events.push(event)
    over = true
  })()
  // `spawned` is read at this moment, so the program must have been started before startCodexChild
  // returns.
  return {
    child,
    program,
    spawned,
    events,
    /** Whether the child has ended and no event can follow. */
    over: () => over,
    // One row for each result: its text, the time of the reset, then the ids of the messages that
    // it answers.
    results: () =>
      events.flatMap((event) =>
        event.kind === 'result' ? [[event.text, event.resetsAt, ...event.answers]] : [],
      ),
    kinds: () => events.map(({ kind }) => kind),
    notes: () => events.flatMap((event) => (event.kind === 'activity' && !event.tool ? [event.text] : [])),
    async say(...messages: [method: string, params: object][]) {
      program.say(...messages.map(([method, params]) => ({ method, params })))
      await settle()
    },
  }
}

const settle = async () => {
  // One message can set off a chain of awaits in which each step begins the next, so a single
  // round would not be enough.
  for (let i = 0; i < 20; i++) await settled()
}

/**
 * Without arguments, the first turn of the main thread ends well and without words. The given
 * fields are spread last, so they replace the status or items.
 */
const completed = (turn: object = {}, threadId = 't1'): [string, object] => [
  'turn/completed',
  { threadId, turn: { id: 'u1', status: 'completed', items: [], ...turn } },
]
const answered = (text: string) =>
  completed({ items: [{ type: 'agentMessage', text, phase: 'final_answer' }] })
/**
 * The item has the same id as the one that `ask` names further down, so the child can match a
 * change with its question.
 */
const changed = (status: string, threadId = 't1'): [string, object] => [
  'item/completed',
  { threadId, item: { type: 'fileChange', id: 'c1', status } },
]
/**
 * A handler without a result: the request stays open until a test answers it by its id or a time
 * limit passes.
 */
const never = () => undefined

describe('the start', () => {
  test('opens a thread that asks for everything and reaches the tool servers', async () => {
    const { program, events, spawned } = open(
      { 'config/read': () => ({ config: { mcp_servers: { 'pelmoria-network': {}, other: {} } } }) },
      {
        gateway: {
          servers: [{ display: 'pelmoria-ui', name: 'pelmoria-ui-a1b2c3', url: 'http://127.0.0.1:1/x' }],
          token: 'secret',
        },
      },
    )
    await settle()
    expect(program.args.slice(0, 4)).toEqual(['first', 'app-server', '-c', 'features.shell_snapshot=false'])
    expect(spawned.env?.PELMORIA_MCP_TOKEN).toBe('secret')
    // Of the two configured servers, `pelmoria-network` is switched off, while `other` is not
    // mentioned and so not changed. The settings name only the variable that holds the token, not
    // the token itself.
    expect(program.received('thread/start')).toEqual([
      {
        approvalPolicy: 'untrusted',
        sandbox: 'workspace-write',
        config: {
          mcp_servers: {
            'pelmoria-ui-a1b2c3': {
              url: 'http://127.0.0.1:1/x',
              bearer_token_env_var: 'PELMORIA_MCP_TOKEN',
              default_tools_approval_mode: 'approve',
              tool_timeout_sec: 3600,
            },
            'pelmoria-network': { enabled: false },
          },
        },
      },
    ])
    expect(events).toEqual([{ kind: 'init', providerSessionId: 't1' }])
  })

  test('takes up a stored thread, and names no servers where there are none', async () => {
    const { program } = open({}, { resume: 't0' })
    await settle()
    // A resumed thread gets the same policy and sandbox as a new one. The config is empty because
    // there is no gateway and config/read names no servers.
    expect(program.received('thread/resume')).toEqual([
      {
        cwd: '/p',
        approvalPolicy: 'untrusted',
        sandbox: 'workspace-write',
        config: {},
        threadId: 't0',
        excludeTurns: true,
        initialTurnsPage: { limit: 3 },
      },
    ])
  })

  // The person reads which version was found, or "알 수 없음" (unknown) where none can be read, and
  // that at least 0.155.0 is needed.
  const old = (version: string) => `Codex CLI가 오래됐어요(${version}) — 0.155.0 이상이 필요해요`
  // The child asks for `untrusted`, but this answer says `never`. It must go by the answer, or the
  // agent would act without questions.
  const opened = { thread: { id: 't1' }, approvalPolicy: 'never' }
  const refused = { state: 'missing', note: 'not here' } as const
  // Each row gives the scripted answers, the changed dependencies and the text that both messages
  // must get. The last row has no `start` of its own, so the system really tries to run a command
  // that does not exist.
  test.each<[string, Answers, Partial<CodexChildDeps>, string]>([
    ['an old program', { initialize: () => ({ userAgent: 'pelmoria/0.154.9 (x)' }) }, {}, old('0.154.9')],
    ['a nameless program', { initialize: () => ({ userAgent: 'codex 1.2.3' }) }, {}, old('알 수 없음')],
    ['a thread that asks nothing', { 'thread/start': () => opened }, {}, CODEX_COPY.policy],
    ['a refusal of the gate', {}, { gate: async () => refused }, 'not here'],
    ['a broken gate', {}, { gate: () => Promise.reject(new Error('x')) }, CODEX_COPY.gateFailed],
    ['a gate that hangs', {}, { gate: () => new Promise(() => {}) }, CODEX_COPY.gateFailed],
    ['a program that hangs', { 'config/read': never }, {}, CODEX_COPY.startFailed(CODEX_COPY.noAnswer)],
    ['a failing step', { 'thread/start': fail(-1, 'bad config') }, {}, CODEX_COPY.startFailed('bad config')],
    [
      'a missing program',
      {},
      { launch: { command: '/no/codex', args: [] }, start: undefined },
      CODEX_COPY.startFailed(CODEX_COPY.notStarted('ENOENT')),
    ],
  ])('tells every waiting message of %s', async (_, answers, deps, text) => {
    // Node also reports ENOENT when the working folder is missing. With a folder that exists, only
    // the missing command can be the cause.
    const { child, results, over, kinds } = open(answers, { cwd: '/' }, deps)
    const ids = [child.send('one'), child.send('two')]
    // The rows that hang end only through a time limit, which has to lie within these 31 seconds.
    await vi.advanceTimersByTimeAsync(31_000)
    expect(await child.exited).toEqual({ code: null })
    await settle()
    expect(results()).toEqual(ids.map((id) => [text, null, id]))
    // Idle would mean that the child takes more messages, but it has ended.
    expect(kinds()).not.toContain('idle')
    expect(over()).toBe(true)
  })

  test('passes a version that is just new enough', async () => {
    // The suffix does not count: 0.155.0-alpha.1 passes like 0.155.0.
    const { kinds } = open({ initialize: () => ({ userAgent: 'pelmoria/0.155.0-alpha.1 (x)' }) })
    await settle()
    expect(kinds()).toEqual(['init'])
  })
})

describe('a turn', () => {
  test('begins when the one before is over', async () => {
    const { child, program, results, say } = open()
    const first = child.send('one')
    // Without words the input consists of the picture alone, as a data URL.
    const second = child.send('', [{ mediaType: 'image/png', data: 'AAAA' }])
    await settle()
    // The second message waits in the child; Codex hears of it only after the first turn has
    // completed.
    expect(program.received('turn/start')).toEqual([
      { threadId: 't1', clientUserMessageId: first, input: [{ type: 'text', text: 'one' }] },
    ])
    await say(answered('first'))
    expect(program.received('turn/start')[1]).toEqual({
      threadId: 't1',
      clientUserMessageId: second,
      input: [{ type: 'image', url: 'data:image/png;base64,AAAA' }],
    })
    await say(answered('second'))
    expect(results()).toEqual([
      ['first', null, first],
      ['second', null, second],
    ])
  })

  // Codex gives seconds and the result has milliseconds: 1,800,000,000 becomes 1,800,000,000,000.
  const limits = () => ({ rateLimits: { primary: { resetsAt: 1_800_000_000 } } })
  test.each<[unknown, Answers[string], number | null]>([
    ['usageLimitExceeded', limits, 1_800_000_000_000],
    ['rateLimitExceeded', never, null],
    ['rateLimitExceeded', fail(-32600, 'no login'), null],
    [{ responseTooManyFailedAttempts: {} }, limits, null],
  ])('that fails with %j tells when to come back', async (codexErrorInfo, read, resetsAt) => {
    const { child, results, say, kinds } = open({ 'account/rateLimits/read': read })
    const id = child.send('one')
    await settle()
    await say(completed({ status: 'failed', error: { message: 'limit', codexErrorInfo } }))
    // In one row the question about the limits is never answered. The result must still come
    // within three seconds, with null as the time.
    await vi.advanceTimersByTimeAsync(3000)
    expect(results()).toEqual([[expect.any(String), resetsAt, id]])
    expect(kinds().at(-1)).toBe('idle')
  })

  // The child tries to take a refused turn out of the thread. Only if that works does the result
  // carry `refused`; in the second row Codex does not know the method, so the field must be
  // absent. That row also shows that the readable text is taken out of a message that is itself
  // JSON.
  test.each<[string, object, string, Answers[string], object]>([
    [
      'is forgotten',
      { message: 'Invalid image in your last message.', codexErrorInfo: 'badRequest' },
      CODEX_COPY.unreadable,
      () => ({}),
      { refused: true },
    ],
    [
      'stays where Codex cannot forget it',
      { message: '{"error":{"message":"Too many pixels"}}', codexErrorInfo: 'other' },
      CODEX_COPY.refused('Too many pixels'),
      fail(-32601, 'unknown'),
      {},
    ],
  ])('that the service refuses %s', async (_, error, text, revert, refused) => {
    const { child, program, events, say } = open({ 'thread/revert': revert })
    child.send('one')
    await settle()
    await say(completed({ status: 'failed', error }))
    expect(program.received('thread/revert')).toEqual([{ threadId: 't1', beforeTurnId: 'u1' }])
    expect(events.slice(-2)).toEqual([
      {
        kind: 'result',
        ok: false,
        text,
        error: null,
        resetsAt: null,
        answers: [expect.any(String)],
        ...refused,
      },
      { kind: 'idle' },
    ])
  })

  // With 10,000 characters and nothing begun but a compaction, the message itself is too much and
  // is taken back. Once a command has run, the same message stays, and so does a short one. The
  // text for the person is the same in all three rows.
  test.each([
    ['is forgotten when its message is far too long', 'x'.repeat(10_000), 'contextCompaction', 1],
    ['stays when its message is short', 'one', 'userMessage', 0],
    ['stays when its work has filled the conversation', 'x'.repeat(10_000), 'commandExecution', 0],
  ])('for which there is no room %s', async (_, text, type, forgotten) => {
    const { child, program, results, say } = open({ 'thread/revert': () => ({}) })
    const id = child.send(text)
    await settle()
    await say(['item/started', { threadId: 't1', item: { type, id: 'i1' } }])
    await say(
      completed({ status: 'failed', error: { message: '', codexErrorInfo: 'contextWindowExceeded' } }),
    )
    expect(results()).toEqual([[CODEX_COPY.tooLong, null, id]])
    expect(program.received('thread/revert')).toHaveLength(forgotten)
  })

  test('whose login is not accepted ends Codex, which would keep it after the person signs in again', async () => {
    const { child, results, say, over } = open()
    const id = child.send('one')
    await settle()
    await say(completed({ status: 'failed', error: { message: '', codexErrorInfo: 'unauthorized' } }))
    expect(results()).toEqual([[CODEX_COPY.signedOut, null, id]])
    expect(over()).toBe(true)
  })

  test('that Codex refuses leaves it ready, even if the person wanted to stop', async () => {
    const answers: Answers = { 'turn/start': never }
    const { child, program, results, kinds } = open(answers)
    const id = child.send('one')
    await settle()
    // The turn has no id yet, so there is nothing to interrupt and the stop has to wait.
    await child.interrupt()
    // 4 is the id of the open turn/start request, which is refused now.
    program.say({ id: 4, error: { code: -32600, message: 'busy' } })
    await settle()
    // The result gives the reason of Codex, not the text for a stopped turn.
    expect(results()).toEqual([['busy', null, id]])
    expect(kinds().at(-1)).toBe('idle')
    child.send('two')
    // Three seconds after a stop, a turn that has not begun ends Codex. The stop belonged to the
    // first turn, so it must not end the second, which is not answered either.
    await vi.advanceTimersByTimeAsync(3000)
    expect(results()).toHaveLength(1)
    expect(program.received('turn/start')).toHaveLength(2)
  })

  test('that Codex never takes ends with it', async () => {
    const { child, results, over } = open({ 'turn/start': never })
    const id = child.send('one')
    // Nobody has pressed stop here: ten seconds without an answer to turn/start are enough to end
    // the child.
    await vi.advanceTimersByTimeAsync(10_000)
    await settle()
    expect(results()).toEqual([[CODEX_COPY.turnNoAnswer, null, id]])
    expect(over()).toBe(true)
  })

  test('dies with Codex, while the messages behind it learn why nobody answers', async () => {
    const { child, program, results, over } = open()
    child.send('one')
    const second = child.send('two')
    await settle()
    program.exit(1)
    expect(await child.exited).toEqual({ code: 1 })
    await settle()
    // The message of the running turn gets no result of its own; only the one still waiting does.
    expect(results()).toEqual([[CODEX_COPY.startFailed(CODEX_COPY.ended), null, second]])
    expect(over()).toBe(true)
    // After the end a message gets no result at all.
    child.send('three')
    await settle()
    expect(results()).toHaveLength(1)
  })
})

test('a sub-agent that outlasts the answer counts once, with its command, which may then outlast it', async () => {
  const { child, events, say } = open()
  child.send('one')
  await settle()
  const command = { threadId: 't2', item: { type: 'commandExecution', id: 'c1' } }
  // While the sub-agent t2 runs, its command c1 is not listed beside it. When t2 completes, c1
  // takes its place, and the list is empty once c1 has completed too.
  await say(['turn/started', { threadId: 't2', turn: { id: 'u2' } }], ['item/started', command], completed())
  await say(completed({}, 't2'), ['item/completed', command])
  expect(events.flatMap((event) => (event.kind === 'background' ? [event.ids] : []))).toEqual([
    ['t2'],
    ['c1'],
    [],
  ])
  expect(events.at(-1)?.kind).toBe('idle')
})

describe('the stop button', () => {
  test('ends a start at once', async () => {
    // The gate never decides, so the stop falls into the start.
    const { child, results } = open({}, {}, { gate: () => new Promise(() => {}) })
    const first = child.send('one')
    await settle()
    await child.interrupt()
    // A message sent after the stop gets the same answer as the one before it.
    const second = child.send('two')
    await child.exited
    await settle()
    expect(results()).toEqual([
      [CODEX_COPY.stoppedStarting, null, first],
      [CODEX_COPY.stoppedStarting, null, second],
    ])
  })

  test('waits a little for a turn that begins', async () => {
    const { child, program, over } = open({ 'turn/start': never })
    child.send('one')
    await settle()
    await child.interrupt()
    // Just short of the three seconds after which Codex would be ended.
    await vi.advanceTimersByTimeAsync(2900)
    program.say({ id: 4, result: { turn: { id: 'u1' } } })
    await settle()
    expect(program.received('turn/interrupt')).toEqual([{ threadId: 't1', turnId: 'u1' }])
    // As soon as the turn has an id it is interrupted, and the limit no longer applies: the child
    // lives on, although Codex has not reported the end of the turn.
    await vi.advanceTimersByTimeAsync(60_000)
    expect(over()).toBe(false)
  })

  test('ends Codex when the turn does not even begin', async () => {
    const { child, results, over } = open({ 'turn/start': never })
    const ids = [child.send('one'), child.send('two')]
    await settle()
    await child.interrupt()
    // Both messages are answered as stopped, also the one whose turn was never asked for.
    await vi.advanceTimersByTimeAsync(3000)
    await settle()
    expect(results()).toEqual(ids.map((id) => [CODEX_COPY.stopped, null, id]))
    expect(over()).toBe(true)
  })
})

describe('a change of files', () => {
  const ask = (program: ScriptedProgram, itemId = 'c1') =>
    program.ask('item/fileChange/requestApproval', { threadId: 't1', itemId })

  // The first column is the thread id, and anything but t1 stands for a sub-agent. A completed
  // change that nobody was asked about ends the conversation; one that was declined or failed does
  // not.
  test.each([
    ['t1', 'completed', true],
    ['of a sub-agent', 'completed', true],
    ['t1', 'declined', false],
    ['t1', 'failed', false],
  ])(
    'in thread %s that ends %s without a question ends the conversation: %s',
    async (thread, status, ends) => {
      const { child, results, over, say } = open()
      const id = child.send('one')
      await settle()
      await say(changed(status, thread))
      expect(results()).toEqual(ends ? [[CODEX_COPY.unasked, null, id]] : [])
      expect(over()).toBe(ends)
    },
  )

  test('is asked file by file and may then happen', async () => {
    const canUseTool = vi.fn(async (): Promise<ToolDecision> => ({ behavior: 'allow' }))
    const { child, program, over, say } = open({}, { canUseTool })
    child.send('one')
    await settle()
    // A file that moves is two questions: Edit for the old path and Write for the new one.
    const changes = [{ path: '/p/a', kind: { type: 'update', move_path: '/p/b' } }]
    // The request names only the item, so its paths must be known from this earlier notification.
    program.say({
      method: 'item/started',
      params: { threadId: 't1', item: { type: 'fileChange', id: 'c1', changes } },
    })
    const request = ask(program)
    await settle()
    expect(canUseTool.mock.calls.map((call: unknown[]) => call.slice(0, 2))).toEqual([
      ['Edit', { file_path: '/p/a' }],
      ['Write', { file_path: '/p/b' }],
    ])
    expect(program.answerTo(request)?.result).toEqual({ decision: 'accept' })
    await say(changed('completed'))
    // More than twice the 90 seconds after which an allowed change counts as stalled; this one has
    // completed, so nothing may happen.
    await vi.advanceTimersByTimeAsync(200_000)
    expect(over()).toBe(false)
  })

  test.each([
    ['and Codex goes on when it stops in time', true],
    ['and with it Codex when it does not', false],
  ])('that never ends is stopped, %s', async (_, stops) => {
    const { child, program, results, over, kinds, say } = open()
    const id = child.send('one')
    await settle()
    // The change is allowed by default, but no notification of its end follows.
    ask(program)
    await settle()
    // Nothing happens after 89 seconds; at 90 the turn is interrupted. Codex then has five seconds
    // to end it, or is ended itself. The result is the same in both cases.
    await vi.advanceTimersByTimeAsync(89_000)
    expect(program.received('turn/interrupt')).toEqual([])
    await vi.advanceTimersByTimeAsync(1000)
    expect(program.received('turn/interrupt')).toHaveLength(1)
    if (stops) await say(completed({ status: 'interrupted' }))
    await vi.advanceTimersByTimeAsync(5000)
    await settle()
    expect(results()).toEqual([[CODEX_COPY.stalled, null, id]])
    expect(kinds().includes('idle')).toBe(stops)
    expect(over()).toBe(!stops)
  })
})

describe('a request', () => {
  // The two older methods expect "approved", the newer one "accept". The last three are declined
  // in their own forms, although every tool is allowed here.
  test.each<[string, object, object]>([
    ['execCommandApproval', { command: ['ls'] }, { decision: 'approved' }],
    ['applyPatchApproval', { fileChanges: { a: { type: 'add' } } }, { decision: 'approved' }],
    ['item/commandExecution/requestApproval', { command: 'ls' }, { decision: 'accept' }],
    ['item/permissions/requestApproval', {}, { permissions: {}, scope: 'turn' }],
    ['mcpServer/elicitation/request', {}, { action: 'decline', content: null }],
    ['item/tool/requestUserInput', {}, { answers: {} }],
  ])('for %s gets its own answer', async (method, params, result) => {
    // No message has been sent, so requests are answered outside a turn as well.
    const { program } = open()
    const request = program.ask(method, params)
    await settle()
    expect(program.answerTo(request)?.result).toEqual(result)
  })

  test('that is not known fails, and one that is never granted is noted', async () => {
    const { program, notes } = open()
    const request = program.ask('item/tool/call', {})
    program.ask('item/permissions/requestApproval', {})
    program.ask('mcpServer/elicitation/request', {})
    await settle()
    // -32601 is the code of JSON-RPC for an unknown method. Such a request leaves no note for the
    // person.
    expect(program.answerTo(request)?.error).toEqual({
      code: -32601,
      message: 'pelmoria does not handle item/tool/call',
    })
    expect(notes()).toEqual([CODEX_NOTE.permissions, CODEX_NOTE.question])
  })

  const denied: ToolDecision = { behavior: 'deny', message: 'no' }
  // The answer to Codex holds only a decision and has no place for another command. Accepting
  // would run the original `ls`, so the request is declined with a note.
  const edited: ToolDecision = { behavior: 'allow', updatedInput: { command: 'ls -a' } }
  test.each<[string, () => Promise<ToolDecision>, string[]]>([
    ['refused', async () => denied, []],
    ['allowed with another input', async () => edited, [CODEX_COPY.edited]],
    ['not decided', () => Promise.reject(new Error('x')), []],
  ])('that is %s is declined', async (_, canUseTool, noted) => {
    const { program, notes } = open({}, { canUseTool })
    const requests = [
      program.ask('item/commandExecution/requestApproval', { command: 'ls' }),
      program.ask('execCommandApproval', { command: ['ls'] }),
    ]
    await settle()
    expect(requests.map((id) => program.answerTo(id)?.result)).toEqual([
      { decision: 'decline' },
      { decision: 'denied' },
    ])
    // Both requests may leave the same note, so repeats are ignored.
    expect(new Set(notes())).toEqual(new Set(noted))
  })

  // 0 is the id of the first request that the scripted program makes.
  const resolved: [string, object] = ['serverRequest/resolved', { threadId: 't1', requestId: 0 }]
  // The thread id is that of the asker. The end of the main turn closes only the questions of its
  // own thread, not those of t2.
  test.each([
    ['is closed when Codex takes it back', 't1', resolved, true],
    ['is closed when the turn ends', 't1', completed(), true],
    ['stays open when the turn ends but a sub-agent asks', 't2', completed(), false],
  ])('that waits %s', async (_, threadId, notification, closes) => {
    const signals: (AbortSignal | undefined)[] = []
    const { child, program, say } = open(
      {},
      {
        canUseTool: (_tool, _input, signal) => {
          signals.push(signal)
          // The person never decides, so only the child can close the question.
          return new Promise(() => {})
        },
      },
    )
    child.send('one')
    await settle()
    const request = program.ask('item/commandExecution/requestApproval', { threadId, command: 'ls' })
    await settle()
    await say(notification)
    expect(signals.map((signal) => signal?.aborted)).toEqual([closes])
    // A closed question is declined, while an open one has no answer yet.
    expect(program.answerTo(request)?.result).toEqual(closes ? { decision: 'decline' } : undefined)
  })
})
