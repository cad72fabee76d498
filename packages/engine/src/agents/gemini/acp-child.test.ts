/*
 * Drives the agent handle from startAcpChild against a ScriptedProgram that answers, hangs, fails,
 * exits or speaks up on cue; one test launches a missing command instead. The open helper wires
 * the two together, collects the child's events in the background and returns small views of them.
 * A test then sends messages, calls advance so that promises and timers can run, and compares the
 * collected events with the requests that the program received. Timeouts and dates come from a
 * fake clock that moves only when a test moves it, so limits of many seconds pass at once. The
 * temporary home folder and its work folder are made anew before each test.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { setImmediate as settled } from 'node:timers/promises'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type Answers, ScriptedProgram } from '../../../testing/scripted-program'
import { tempFolder } from '../../../testing/temp-db'
import { systemClock } from '../../core'
import type { AgentEvent } from '../agent'
import { RpcError } from '../rpc'
import { type AcpChildDeps, type AcpChildOptions, startAcpChild } from './acp-child'
import { FreshSessions } from './fresh-sessions'

// A scripted program, for events that are rare, late or impossible with the real one.

let home: string
let cwd: string

beforeEach(() => {
  // Only these three are faked. setImmediate has to stay real, because advance waits on it to let
  // pending promises run; if it were faked too, advance would never return.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'], now: 1_700_000_000_000 })
  home = tempFolder()
  // The folder's own name matters: the plan paths in the table of unasked steps contain it, as in
  // .gemini/tmp/work/s1/plans.
  cwd = join(home, 'work')
  mkdirSync(cwd)
})

afterEach(() => {
  vi.useRealTimers()
})

/**
 * A version that is accepted and reopens sessions without a timed wait. Other tests replace it
 * with 0.58.9, which is refused, and 0.61.0, which has to wait.
 */
const INITIALIZED = {
  agentInfo: { name: 'gemini-cli', version: '0.72.0' },
  agentCapabilities: { promptCapabilities: { image: true } },
}
/**
 * The mode is part of a valid answer: a session that reports no modes is refused, as the "asks
 * nothing" case below shows. The model "auto" is what the session returns to when the choice is
 * reset to null.
 */
const OPENED = { sessionId: 's1', modes: { currentModeId: 'default' }, models: { currentModelId: 'auto' } }

/**
 * Starts a child whose program answers every step well, unless a test says otherwise. Each
 * argument is spread last over its defaults, so a test names only what differs, and an explicit
 * undefined, as for start, also replaces the default.
 */
const open = (
  answers: Answers = {},
  options: Partial<AcpChildOptions> = {},
  deps: Partial<AcpChildDeps> = {},
) => {
  const program = new ScriptedProgram({
    initialize: () => INITIALIZED,
    'session/new': () => OPENED,
    'session/load': () => OPENED,
    'session/set_model': () => ({}),
    'session/prompt': () => ({ stopReason: 'end_turn' }),
    ...answers,
  })
  const child = startAcpChild(
    {
      cwd,
      canUseTool: async () => ({ behavior: 'allow' }),
      // With these two defaults no command is allowed by rule and no turn counts as free of
      // approval, so a test has to opt in to either.
      runsUnasked: () => false,
      unaskedTurn: () => false,
      ...options,
    },
    {
      launch: { command: 'gemini', args: ['first'], kind: 'gemini' },
      env: { GEMINI_CLI_HOME: home, GEMINI_CLI_SYSTEM_SETTINGS_PATH: join(home, 'none') },
      clock: systemClock,
      fresh: new FreshSessions(),
      start: program.start,
      ...deps,
    },
  )
  const events: AgentEvent[] = []
  let ended = false
  // Not awaited, because the loop finishes only when the child closes its event channel. That
  // makes ended stronger than a failed turn: it turns true after the program has closed and open
  // messages have been answered.
  void (async () => {
    for await (const event of child.events) events.push(event)
    ended = true
  })()
  return {
    child,
    program,
    events,
    /** Whether the child has ended and no event can follow. */
    over: () => ended,
    kinds: () => events.map(({ kind }) => kind),
    // An activity without a tool is a note to the person; activities that name a tool are steps of
    // the agent and are left out.
    notes: () => events.flatMap((event) => (event.kind === 'activity' && !event.tool ? [event.text] : [])),
    results: () => events.filter((event) => event.kind === 'result'),
    /** Reports a step of the running turn. */
    report: (update: object, sessionId = 's1') =>
      program.say({ method: 'session/update', params: { sessionId, update } }),
  }
}

/** Runs pending promises, then advances the clock by `ms`. */
const advance = async (ms = 0) => {
  // One round is not enough, since a message passes through many awaits before it reaches the
  // program. The rounds before the clock moves let timers get registered first, and those after it
  // let the effects of fired timers reach the events.
  for (let i = 0; i < 20; i++) await settled()
  await vi.advanceTimersByTimeAsync(ms)
  for (let i = 0; i < 20; i++) await settled()
}

/**
 * Leaves the request without an answer, so the test decides whether a time limit, a stop, an exit
 * or a hand-written answer ends it.
 */
const hang = () => undefined
/**
 * Returns a function that throws when the request arrives, not when the table of answers is built.
 * The return type never lets it stand in for any answer.
 */
const fail = (code: number, message: string, data?: object) => (): never => {
  throw new RpcError(code, message, data)
}

test('the program gets the conversation’s tool servers and no others, and the message as it can take it', async () => {
  const { child, program, kinds, notes, results } = open(
    { initialize: () => ({ ...INITIALIZED, agentCapabilities: {} }) },
    {
      gateway: {
        servers: [
          { display: 'pelmoria-ui', name: 'pelmoria-ui-a1', url: 'u1' },
          { display: 'google', name: 'google-a1', url: 'u2' },
        ],
        token: 't',
      },
    },
  )
  const id = child.send('hello', [{ mediaType: 'image/png', data: 'AA' }])
  await advance()
  // The launch arguments come first, then the flags of the protocol. Each server gets a flag of
  // its own, with the unique name and not the display name.
  expect(program.args.join(' ')).toBe(
    'first --acp --approval-mode default --allowed-mcp-server-names pelmoria-ui-a1 --allowed-mcp-server-names google-a1',
  )
  const headers = [{ name: 'Authorization', value: 'Bearer t' }]
  expect(program.received('session/new')).toEqual([
    {
      cwd,
      mcpServers: [
        { type: 'http', name: 'pelmoria-ui-a1', url: 'u1', headers },
        { type: 'http', name: 'google-a1', url: 'u2', headers },
      ],
    },
  ])
  expect(program.received('session/prompt')).toEqual([
    { sessionId: 's1', prompt: [{ type: 'text', text: 'hello' }] },
  ])
  expect(notes()).toEqual(['이 Gemini는 그림을 받지 못해 글만 보냈어요'])
  // The activity is the note about the dropped picture. It comes before "running" because runTurn
  // checks the pictures before it marks the turn as sent.
  expect(kinds()).toEqual(['init', 'activity', 'running', 'result', 'idle'])
  expect(results()).toMatchObject([{ ok: true, answers: [id] }])
})

test('an agent that lives past midnight is told the new date once', async () => {
  const { child, program } = open()
  // Takes effect before the session is open, since opening needs promises that have not run yet.
  // The child therefore remembers Dec 31 as the date that its agent knows.
  vi.setSystemTime(new Date(2026, 11, 31, 23, 50))
  // The first message goes out at 23:50, and then the clock moves 15 minutes to 00:05 on Jan 1.
  // The second message finds a changed date and carries the note; notesForAgent stores the new
  // date, so the third has none.
  for (const wait of [15 * 60_000, 0, 0]) {
    child.send('hello')
    await advance(wait)
  }
  const hello = { text: 'hello' }
  const note = { text: expect.stringContaining('today is now Fri Jan 01 2027') }
  expect(program.received('session/prompt')).toMatchObject([
    { prompt: [hello] },
    { prompt: [note, hello] },
    { prompt: [hello] },
  ])
})

test('without tool servers the program may start none, and pictures go along', async () => {
  const { child, program } = open()
  child.send('', [{ mediaType: 'image/png', data: 'AA' }])
  await advance()
  // Without servers the flag is still passed, with a placeholder name. Leaving it out would not
  // limit the program to a list at all.
  expect(program.args.slice(-2)).toEqual(['--allowed-mcp-server-names', 'pelmoria-no-mcp-server'])
  expect(program.received('session/prompt')).toMatchObject([
    { prompt: [{ type: 'image', mimeType: 'image/png', data: 'AA' }] },
  ])
})

/**
 * The message is the same for many errors, so the reason has to be read from the details. These
 * cases depend on that.
 */
const unknownSession = (details: string) => fail(-32603, 'Internal error', { details })

// Each row makes the start fail in one way. The optional last element overrides options or
// dependencies and tells how far the clock must move: 30,000 ms is exactly the default limit of a
// request. The last three rows are about a session that no longer exists and are recognised by
// transcriptGone, which the other rows do not check.
test.each<
  [
    string,
    Answers,
    RegExp | '',
    { options?: Partial<AcpChildOptions>; deps?: Partial<AcpChildDeps>; after?: number }?,
  ]
>([
  [
    'is silent',
    { initialize: hang },
    /^Gemini를 시작하지 못했어요 — Gemini CLI가 응답하지 않아요$/,
    { after: 30_000 },
  ],
  ['is too old', { initialize: () => ({ agentInfo: { version: '0.58.9' } }) }, /0\.58\.9/],
  ['asks nothing', { 'session/new': () => ({ sessionId: 's1' }) }, /승인을 묻지 않는 모드/],
  ['opens nothing', { 'session/new': () => ({ modes: OPENED.modes }) }, /no session id/],
  [
    'has nobody signed in',
    { 'session/new': fail(-32000, 'Authentication required') },
    /Gemini에 로그인되어 있지/,
  ],
  ['breaks', { 'session/new': fail(-32603, 'out of order') }, /^Gemini를 시작하지 못했어요 — out of order$/],
  [
    'misses a folder',
    { initialize: fail(-32603, 'Internal error', { details: 'Directory does not exist: /x' }) },
    /^Gemini를 시작하지 못했어요 — Directory does not exist: \/x$/,
  ],
  [
    'is refused',
    {},
    /^not here$/,
    { deps: { gate: async (folder) => (folder === cwd ? { state: 'missing', note: 'not here' } : null) } },
  ],
  ['waits for a gate', {}, /시작해도 되는지/, { deps: { gate: () => new Promise(() => {}) }, after: 31_000 }],
  [
    'lost the session',
    { 'session/load': unknownSession('Invalid session identifier "s0".') },
    '',
    { options: { resume: 's0' } },
  ],
  [
    'lost all sessions',
    { 'session/load': unknownSession('No previous sessions found for this project.') },
    '',
    { options: { resume: 's0' } },
  ],
  ['never had the session', {}, '', { options: { resume: 'agy:s0' } }],
])('a program that %s ends with the reason, for every message', async (_, answers, reason, more = {}) => {
  const { child, results, over } = open(answers, more.options, more.deps)
  // Both messages are sent before the start has failed. Each must get its own result, in the order
  // of sending, because a sender without a result would wait forever.
  const ids = [child.send('one'), child.send('two')]
  await advance(more.after)
  expect(results().map(({ answers }) => answers[0])).toEqual(ids)
  for (const result of results()) {
    expect(result).toMatchObject({ ok: false, ...(reason === '' && { transcriptGone: true }) })
    expect(result.text).toMatch(reason)
  }
  expect(over()).toBe(true)
  expect(await child.exited).toEqual({ code: null })
})

test('a program that cannot be run says so', async () => {
  // Overrides the scripted start, so a real launch is tried and fails with ENOENT. That takes real
  // time, which is why the test awaits exited instead of moving the fake clock.
  const start = undefined
  const launch = { command: 'pelmoria-no-such-program', args: [], kind: 'gemini' as const }
  const { child, results } = open({}, {}, { launch, start })
  child.send('one')
  await child.exited
  await settled()
  expect(results()).toMatchObject([
    { text: 'Gemini를 시작하지 못했어요 — Gemini 프로세스를 실행하지 못했어요(ENOENT)' },
  ])
})

test('settings that let the program act unasked, or sign in otherwise, keep it from starting', async () => {
  const file = join(home, '.gemini', 'settings.json')
  mkdirSync(dirname(file))
  // Each call rewrites the same file and starts a new child, so the two settings are judged
  // separately.
  const refusal = async (settings: object) => {
    writeFileSync(file, JSON.stringify(settings))
    const { child, results, program } = open({}, {}, { keyFromVault: true })
    child.send('one')
    await advance()
    // The refusal has to come before a session is opened, not merely before a message is sent.
    expect(program.received('session/new')).toEqual([])
    return results()[0]?.text
  }
  expect(await refusal({ tools: { allowed: ['write_file'] } })).toContain(`${file}의 tools.allowed`)
  expect(await refusal({ security: { auth: { selectedType: 'oauth-personal' } } })).toContain(
    `${file})에 다른 로그인 방식(oauth-personal)`,
  )
})

test('a program that ends over settings that it cannot read tells which file it is', async () => {
  const file = join(home, '.gemini', 'settings.json')
  mkdirSync(dirname(file))
  // The JSON stops after the colon and cannot be parsed. The program then exits while initialize
  // is still open, and the failure must name this file instead of only saying that the program
  // ended.
  writeFileSync(file, '{ "theme": ')
  const { child, program, results } = open({ initialize: hang })
  child.send('one')
  program.exit(52)
  await advance()
  expect(results()[0]?.text).toContain(`설정 파일을 읽지 못해서 시작하지 않았어요 — ${file}`)
})

/**
 * The order matters to the test below: slice(1) leaves only the refusal, and slice(0, 1) leaves
 * only the approval.
 */
const OPTIONS = [
  { optionId: 'yes', kind: 'allow_once' },
  { optionId: 'no', kind: 'reject_once' },
]
const TOUCH = { toolCallId: 't1', kind: 'execute', title: 'touch x' }
const permissionRequest = (toolCall: object = TOUCH, options = OPTIONS) => ({
  sessionId: 's1',
  toolCall,
  options,
})
const selected = (optionId: string) => ({ result: { outcome: { outcome: 'selected', optionId } } })
const CANCELLED = { result: { outcome: { outcome: 'cancelled' } } }

test('a question is answered as the person decides, and only while a turn runs', async () => {
  let decide: (decision: Awaited<ReturnType<AcpChildOptions['canUseTool']>>) => void = () => {}
  let signal: AbortSignal | undefined
  const asked: unknown[] = []
  const { child, program, notes } = open(
    { 'session/prompt': hang },
    {
      canUseTool: (tool, input, given, _agent, how) => {
        asked.push([tool, input, how])
        signal = given
        return new Promise((resolve) => {
          decide = resolve
        })
      },
    },
  )
  await advance()
  // No message has been sent, so no turn is active, and onRequest cancels without asking the
  // person.
  const early = program.ask('session/request_permission', permissionRequest())
  await advance()
  expect(program.answerTo(early)).toMatchObject(CANCELLED)

  child.send('go')
  await advance()
  const answers: unknown[] = []
  const ask = async (
    decision: Parameters<typeof decide>[0],
    ...params: Parameters<typeof permissionRequest>
  ) => {
    // The order is essential: the request must reach canUseTool before decide is called, since
    // only then does decide belong to this question and not to the previous one.
    const id = program.ask('session/request_permission', permissionRequest(...params))
    await advance()
    decide(decision)
    await advance()
    answers.push(program.answerTo(id))
  }
  await ask({ behavior: 'allow' })
  await ask({ behavior: 'deny', message: 'no' })
  await ask({ behavior: 'allow', updatedInput: { command: 'touch y' } })
  await ask({ behavior: 'allow' }, TOUCH, OPTIONS.slice(1))
  await ask({ behavior: 'deny', message: 'no' }, TOUCH, OPTIONS.slice(0, 1))
  // In order: allowed; denied; allowed with edited input, which the protocol cannot carry, so it
  // is refused with a note; allowed although no approval is offered, so the refusal is chosen;
  // denied although no refusal is offered, so only cancelling is left.
  expect(answers).toMatchObject([selected('yes'), selected('no'), selected('no'), selected('no'), CANCELLED])
  expect(asked[0]).toEqual(['Bash', { command: 'touch x' }, { alwaysAsk: true }])
  expect(notes()).toEqual(['고친 입력으로는 Gemini의 요청을 허용할 수 없어서 거절했어요'])

  // Left undecided on purpose. The stop below must abort the signal given to canUseTool and answer
  // the program with a cancellation, or the question would stay open after its turn.
  const open1 = program.ask('session/request_permission', permissionRequest())
  const other = program.ask('fs/read_text_file', {})
  await advance()
  expect(program.answerTo(other)).toMatchObject({
    error: { code: -32601, message: 'pelmoria does not handle fs/read_text_file' },
  })
  await child.interrupt()
  await advance()
  expect(signal?.aborted).toBe(true)
  expect(program.answerTo(open1)).toMatchObject(CANCELLED)
  expect(program.received('session/cancel')).toEqual([{ sessionId: 's1' }])
})

/**
 * The tool's name travels only in the front of toolCallId, so the judgement of a step depends on
 * the form of this id.
 */
const ran = (id: string, more: object) => ({
  sessionUpdate: 'tool_call',
  toolCallId: `${id}__1`,
  status: 'in_progress',
  ...more,
})
/**
 * The text is what tells where the command runs. A row that passes other text moves the command
 * elsewhere or leaves its folder unknown.
 */
const command = (title: string, text = `[current working directory ${cwd}]`) =>
  ran('run_shell_command', { kind: 'execute', title, content: [{ content: { type: 'text', text } }] })
const written = (path: string, tool = 'write_file', status = 'completed') =>
  ran(tool, { kind: 'edit', locations: [{ path }], status })

// Each row is a step that ran without a permission request, and lives tells whether the
// conversation survives it. A rule that allows commands does not cover a change of a file, as that
// row sets runsUnasked to true and still ends. For the file beside the plans, join resolves the
// "..", so the reported path is s1/a.md, outside the plans folder.
test.each<[string, lives: boolean, () => object, Partial<AcpChildOptions>?]>([
  ['a harmless command', true, () => command('ls -la')],
  ['a harmless command in a folder of its own', true, () => command('tac a', '[in sub] (See [a])')],
  ['a harmless command outside', false, () => command('ls', '[in ../other]')],
  ['a harmless command nobody knows where', false, () => command('ls', '')],
  ['a command that acts', false, () => command('touch x')],
  ['a command that the rules let run', true, () => command('npm test'), { runsUnasked: () => true }],
  ['a command that the rules cannot judge', false, () => command('npm test…'), { runsUnasked: () => true }],
  ['reading', true, () => ran('x', { kind: 'read', locations: [{ path: '/etc/hosts' }] })],
  ['a tool that never asks', true, () => written('a', 'update_topic')],
  ['a change of a file', false, () => written(join(cwd, 'a.md')), { runsUnasked: () => true }],
  ['a plan of this session', true, () => written(join(home, '.gemini/tmp/work/s1/plans/a.md'))],
  ['a plan of another session', false, () => written(join(home, '.gemini/tmp/work/s2/plans/a.md'))],
  ['a file beside the plans', false, () => written(join(home, '.gemini/tmp/work/s1/plans/../a.md'))],
  ['a change that is refused', true, () => written('a', 'write_file', 'failed')],
  ['a change that may still fail', true, () => written('a', 'replace', 'in_progress')],
])('%s without a question: the conversation lives on: %s', async (_, lives, update, options) => {
  const { child, program, report, results, over } = open({ 'session/prompt': hang }, options)
  child.send('go')
  await advance()
  // The step is announced as pending and then reported in its own status. In the rows that live
  // on, neither report may end the conversation.
  report({ ...update(), status: 'pending' })
  report(update())
  await advance()
  expect(over()).toBe(!lives)
  expect(program.received('session/cancel')).toHaveLength(lives ? 0 : 1)
  if (!lives) expect(results()).toMatchObject([{ ok: false, text: expect.stringContaining('묻지 않고') }])
})

test('what was asked may run', async () => {
  const { child, program, report, over } = open({ 'session/prompt': hang })
  child.send('go')
  await advance()
  // onRequest marks the toolCallId as asked before it waits for a decision. The report with the
  // same id can therefore follow at once without counting as unapproved.
  program.ask('session/request_permission', permissionRequest({ ...command('touch x'), status: 'pending' }))
  report(command('touch x'))
  await advance()
  expect(over()).toBe(false)
})

test('a stop before the start is done ends the start', async () => {
  const { child, results, over } = open({ initialize: hang })
  child.send('go')
  await advance()
  // There is no session to cancel yet, so interrupt aborts the opening itself, and the waiting
  // message gets the stop as its reason.
  await child.interrupt()
  await advance()
  expect(results()).toMatchObject([
    { ok: false, text: 'Gemini를 여는 중에 멈췄어요 — 다시 보내면 이어서 해요' },
  ])
  expect(over()).toBe(true)
})

test('a turn that does not stop in three seconds is ended with the program, and only then', async () => {
  const { child, program, kinds, results, over } = open({ 'session/prompt': hang })
  await child.interrupt() // no turn is running
  child.send('one')
  await advance()
  await child.interrupt()
  // The grace period is 3000 ms, so 100 ms are left when the program answers. The end of the turn
  // must clear the timer; otherwise the next advance would fire it and end a healthy agent.
  await advance(2900)
  // The scripted prompt was left open, so the test looks up the id of that request and answers it
  // by hand, late.
  const { id } = program.heard.find(({ method }) => method === 'session/prompt') ?? {}
  program.say({ id, result: { stopReason: 'cancelled' } })
  await advance(3000)
  expect(results()).toMatchObject([{ ok: false, text: '' }])
  expect(kinds().at(-1)).toBe('idle')
  expect(over()).toBe(false)

  child.send('two')
  await advance()
  await child.interrupt()
  await advance(3000)
  expect(results()[1]).toMatchObject({
    text: 'Gemini가 응답하지 않아 멈춤으로 끝냈어요 — 다시 보내면 이어서 해요',
  })
  // No "idle" follows, because fail ends the turn without it: the agent is gone and cannot take
  // another message.
  expect(kinds().at(-1)).toBe('result')
  expect(over()).toBe(true)
})

test('a program that wants a login with Google first does not leave the person waiting', async () => {
  const { child, program, results, over } = open({ initialize: hang })
  child.send('one')
  program.say(['Please visit the following URL to authorize the application:'])
  // The clock does not move, so the end must come from the printed line and not from the time
  // limit on initialize.
  await advance()
  expect(results()).toMatchObject([{ ok: false, text: expect.stringContaining('로그인되어 있지 않아요') }])
  expect(over()).toBe(true)
})

// finishTurn passes a failed request on like an answer and recognises a key failure by the text of
// the result. It then ends the program, whereas other failures leave it running for the next
// message.
test.each([
  [400, 'API key not valid. Please pass it.', '키를 다시 넣어'],
  [500, 'Could not load the default credentials. Browse to https://there', 'API 키를 넣으면'],
])('a key that is missing or not accepted ends the program, which would keep it', async (code, why, told) => {
  const { child, results, over } = open({ 'session/prompt': fail(code, why) })
  child.send('one')
  await advance()
  expect(results()).toMatchObject([{ ok: false, text: expect.stringContaining(told) }])
  expect(over()).toBe(true)
})

test('who still waits when the program dies learns it before the events end', async () => {
  const { child, program, results, over } = open({ 'session/prompt': hang })
  child.send('one') // the conversation itself reports that this message was cut off
  const id = child.send('two')
  await advance()
  program.exit(3)
  // For the running turn the request fails with ProgramGone, and the turn ends without a result.
  // The second message does get one, and the child waits for it before it closes the events.
  expect(await child.exited).toEqual({ code: 3 })
  await advance()
  const text = 'Gemini를 시작하지 못했어요 — Gemini 프로세스가 끝났어요'
  expect(results()).toMatchObject([{ ok: false, text, answers: [id] }])
  expect(over()).toBe(true)
})

test('a turn runs on the chosen model, or tells why it does not', async () => {
  const { child, program, notes } = open(
    {},
    { model: 'gemini-pro', modelOffered: async (model) => model !== 'gemini-gone' },
  )
  const modelRequests = async (model?: string | null) => {
    // Clears the record, so each call counts only its own requests. An undefined model leaves the
    // choice as it is, while null asks for the default.
    program.heard.length = 0
    if (model !== undefined) child.setModel?.(model)
    child.send('go')
    await advance()
    expect(program.received('session/prompt')).toHaveLength(1)
    return program.received('session/set_model').map((params) => params?.modelId)
  }
  expect(await modelRequests()).toEqual(['gemini-pro'])
  expect(await modelRequests('gemini-pro')).toEqual([])
  // Null is sent as "auto", the model with which the session was opened.
  expect(await modelRequests(null)).toEqual(['auto'])
  expect(await modelRequests('gemini-gone')).toEqual([])
  program.answers['session/set_model'] = fail(-1, 'no')
  expect(await modelRequests('gemini-flash')).toEqual(['gemini-flash'])
  // The refused model is still the wanted one, but it is not requested again, so neither the
  // request nor its note repeats with each message.
  expect(await modelRequests()).toEqual([])
  expect(notes()).toEqual([
    '이 계정의 Gemini에는 gemini-gone 모델이 없어서 기본 모델로 보냈어요',
    'Gemini 모델을 gemini-flash(으)로 바꾸지 못해 지금 모델로 보냈어요',
  ])
})

test('a session is reopened at once by a program that can do so', async () => {
  const fresh = new FreshSessions()
  await open({}, {}, { fresh }).child.close()
  const { child, program } = open({}, { resume: 's1' }, { fresh })
  child.send('go on')
  await advance()
  // The clock has moved by 0 ms, so the prompt cannot have waited for a timer.
  expect(program.received('session/prompt')).toHaveLength(1)
})

test('an old program reopens no session in the minute in which it began, and its history is not told twice', async () => {
  // Shared by both children, so the second one can know when the session of the first began.
  const fresh = new FreshSessions()
  const first = open({}, {}, { fresh })
  await advance()
  await first.child.close()

  const agentInfo = { name: 'gemini-cli', version: '0.61.0' }
  const { child, program, report, notes, kinds, over } = open(
    { initialize: () => ({ ...INITIALIZED, agentInfo }), 'session/prompt': hang },
    { resume: 's1' },
    { fresh },
  )
  child.send('go on')
  // The fake clock starts 20 seconds into a minute. After 30 seconds it is at second 50, still the
  // same minute, so nothing is loaded; 11 more seconds bring it one second into the next minute,
  // and the load goes out.
  await advance(30_000)
  expect(notes()).toEqual(['Gemini가 대화를 다시 여는 중…'])
  expect(program.received('session/load')).toEqual([])
  await advance(11_000)
  expect(program.received('session/load')).toEqual([{ sessionId: 's1', cwd, mcpServers: [] }])
  // onReport notes the time of each report even before the session is set, and drops its content.
  // With 200 ms between them the history still counts as arriving, so the prompt is held back; it
  // goes out by 500 ms after the last one.
  for (let i = 0; i < 5; i++) {
    report({ sessionUpdate: 'agent_message_chunk', content: { type: 'text', text: 'old' } })
    await advance(200)
  }
  expect(program.received('session/prompt')).toEqual([])
  await advance(300)
  expect(program.received('session/prompt')).toHaveLength(1)
  // A completed change that nobody was asked about, which could end a conversation. Here it is
  // taken as a replay, so it neither adds an event nor ends the agent.
  report(written('a')) // a late part of the history
  await advance()
  expect(kinds()).toEqual(['activity', 'init', 'running'])
  expect(over()).toBe(false)
})

test('a stored session can be reopened by signing in with the key', async () => {
  let signedIn = false
  const { child, results } = open(
    {
      authenticate: ({ methodId }) => {
        signedIn = methodId === 'gemini-api-key'
        return {}
      },
      'session/load': () => (signedIn ? OPENED : fail(-32000, 'Authentication required')()),
    },
    { resume: 's1' },
    { env: { GEMINI_CLI_HOME: home, GEMINI_API_KEY: 'k' } },
  )
  child.send('go on')
  await advance(300)
  expect(results()).toMatchObject([{ ok: true }])
})

const AGY = { launch: { command: 'agy', args: [], kind: 'agy' as const } }
/**
 * Builds the list in which agy reports its mode and model. Its answer to a change of the model has
 * the same form, so that answer can also show a changed mode.
 */
const config = (mode: string, model = 'm1') => [
  { id: 'mode', currentValue: mode },
  {
    id: 'model',
    type: 'select',
    currentValue: model,
    options: [{ value: 'm1' }, { value: 'm2', name: 'Two' }],
  },
]

test('agy works only in turns that ask nothing, on its own sessions and models', async () => {
  const answers: Answers = {
    'session/load': () => ({ ...OPENED, configOptions: config('default') }),
    'session/set_config_option': ({ value }) => ({ configOptions: config('default', String(value)) }),
  }
  // Read again at each turn through unaskedTurn, so flipping it between messages changes the fate
  // of the next one without a restart.
  let unasked = false
  const options = { resume: 'agy:s1', model: 'm2', unaskedTurn: () => unasked }
  const { child, program, events, results, report, notes, over } = open(answers, options, AGY)
  child.send('one')
  await advance(300)
  expect(program.args).toEqual(['acp', '--process-per-session'])
  expect(program.received('session/load')).toMatchObject([{ sessionId: 's1' }])
  // The prefix exists only on the stored id: it is removed for session/load and put back in the
  // event.
  expect(events[0]).toEqual({ kind: 'init', providerSessionId: 'agy:s1' })
  expect(results()[0]?.text).toContain('승인 모드가 모두 허용이고')

  unasked = true
  child.send('two')
  await advance()
  // Exactly one request, because the first turn was turned away before the model was applied.
  expect(program.received('session/set_config_option')).toEqual([
    { sessionId: 's1', configId: 'model', value: 'm2' },
  ])
  expect(results()[1]).toMatchObject({ ok: true })

  // No turn is running now, so these reports are judged by actsOutsideTurn. The completed search
  // is tolerated, while the read in progress ends the agent with a note, as there is no turn to
  // give a result.
  report({ ...ran('x', { kind: 'search' }), status: 'completed' })
  await advance()
  expect(over()).toBe(false)
  report(ran('y', { kind: 'read' }))
  await advance()
  expect(notes()).toEqual([expect.stringContaining('보낸 일이 없는데')])
  expect(over()).toBe(true)
})

test('agy ends when a change of its model brings it out of the mode that asks', async () => {
  const { child, results, over } = open(
    {
      'session/new': () => ({ ...OPENED, configOptions: config('default') }),
      'session/set_config_option': () => ({ configOptions: config('auto') }),
    },
    { model: 'm2', unaskedTurn: () => true },
    AGY,
  )
  child.send('go')
  await advance()
  // The answer to the model change reports the mode "auto" instead of "default". Applying the
  // model then throws, and runTurn ends the agent before any prompt is sent.
  expect(results()).toMatchObject([{ ok: false, text: expect.stringContaining('승인을 묻지 않는 모드') }])
  expect(over()).toBe(true)
})
