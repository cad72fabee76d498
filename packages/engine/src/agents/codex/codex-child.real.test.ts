/*
 * Starts the Codex program as a child in each test, lets a model server play back scripted
 * answers, and checks the resulting events, files and model requests. The tests share one
 * temporary root and one model server, and `start` makes a folder below that root for a given
 * name. The tests in the concurrent group may overlap, so a search through `model.codexRequests`
 * can also meet the requests of other tests; the texts searched for have to be distinctive. The
 * last test stands outside that group, because it counts the living programs of the whole root.
 */
import { execFile } from 'node:child_process'
import { existsSync } from 'node:fs'
import { mkdir, mkdtemp, readdir, readFile, realpath, rm, stat, writeFile } from 'node:fs/promises'
import { createServer, type Server } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { promisify } from 'node:util'
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js'
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js'
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js'
import { listen } from '@pelmoria/stand-ins/listen'
import { type ModelServer, startModelServer } from '@pelmoria/stand-ins/model'
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { z } from 'zod'
import { textsAndTools, turn, until } from '../../../testing/agent-turn'
import { codexProgram } from '../../../testing/codex-program'
import { countLivingPrograms } from '../../../testing/living-programs'
import { stillGrows } from '../../../testing/still-grows'
import { testWith } from '../../../testing/test-with'
import type { AgentChildOptions, AgentHandle, ToolDecision } from '../agent'
import type { GatewayGrant } from '../gateway-grant'
import { startCodexChild } from './codex-child'
import { codexSpawnEnv } from './codex-env'

// Runs the real program against a scripted model, to notice when its protocol changes.

/** Much longer than any step takes, even on a busy machine. */
const patient = { timeout: 30_000 }

/**
 * `start` uses this by default, so a test without its own canUseTool lets the agent do what it
 * asks for.
 */
const allow: ToolDecision = { behavior: 'allow' }
/**
 * Adds a line to the trace file every 0.05 seconds, for at least 200 seconds (4000 × 0.05). A
 * growing file therefore shows that the command is still alive. With a short yield time such as
 * 250 ms the model goes on while the command runs.
 */
const longCommand = (trace: string, yield_time_ms?: number) => ({
  tool: 'exec_command',
  input: { cmd: `for i in $(seq 4000); do sleep 0.05; echo >> ${trace}; done`, yield_time_ms },
})
/** The command runs until the test creates this file. */
const END = 'end'
/**
 * Leaves no trace, but can be ended by the test. With 250 ms it outlasts the turn; with 30,000 ms
 * the model waits for it much longer.
 */
const serveUntilEnd = (yield_time_ms: number) => ({
  tool: 'exec_command',
  input: { cmd: `until [ -e ${END} ]; do sleep 0.1; done`, yield_time_ms },
})
/**
 * The message for the helper is itself a key of the script below, so it decides what the helper
 * does.
 */
const subagent = (message: string) => [
  { tool: 'tool_search', input: { query: 'spawn agent' } },
  { tool: 'multi_agent_v1.spawn_agent', input: { message } },
]

let root: string
let model: ModelServer
/**
 * Holds every child that `start` makes, so that those left open by a test are closed at the end.
 */
const children: AgentHandle[] = []
const toolServers: Server[] = []

beforeAll(async () => {
  // Links in the temporary path are resolved, since tests compare paths below the root with those
  // that the agent reports.
  root = await realpath(await mkdtemp(join(tmpdir(), 'pelmoria-codex-')))
  // A key is the message that a test or a spawning agent sends; its list holds what the model then
  // says or calls, step by step. "Never said." follows commands that the tests stop before they
  // end.
  model = await startModelServer({
    'touch it': [['I ', 'try.', { tool: 'exec_command', input: { cmd: 'touch touched' } }], 'Done.'],
    'write it': [
      {
        tool: 'apply_patch',
        input: { input: '*** Begin Patch\n*** Add File: note.txt\n+from the agent\n*** End Patch' },
      },
      'Written.',
    ],
    'serve it': [serveUntilEnd(250), 'It runs.'],
    'stay on': [serveUntilEnd(30_000), 'It ran.'],
    'leave a helper': [...subagent('stay on'), 'It helps.'],
    'leave a server': [...subagent('help along'), longCommand('server', 250), 'It runs.'],
    'work alone': [longCommand('own'), 'Never said.'],
    'open a shell': [{ tool: 'exec_command', input: { cmd: 'bash', tty: true } }, 'None.'],
    'work for ever': [
      { tool: 'tool_search', input: { query: 'goal' } },
      { tool: 'goals.create_goal', input: { objective: 'never end' } },
      'I work.',
    ],
    'ask a helper': [...subagent('say pong'), [{ pause: 500 }, 'My own text.']],
    'say pong': ['pong'],
    'work long': [...subagent('help along'), longCommand('own'), 'Never said.'],
    'help along': [longCommand('helper', 30_000), 'Never said.'],
    'commit it': [
      {
        tool: 'exec_command',
        input: {
          cmd: 'git -c user.name=a -c user.email=a commit -qa --allow-empty -m empty',
          sandbox_permissions: 'require_escalated', // git cannot write inside the sandbox
          justification: 'to commit',
        },
      },
    ],
    'show a card': [
      { tool: 'tool_search', input: { query: 'show' } },
      { tool: 'mcp__pelmoria_ui_a1b2c3.show', input: { title: 'Hello' } },
      'There it is.',
    ],
    'ask me': [
      { tool: 'functions.request_user_input_async', input: { questions: [{ title: 'Red or blue?' }] } },
      { tool: 'clock.sleep', input: { duration_ms: 3_600_000 } },
    ],
    'remember 7': ['I will.'],
    'which number': ['7'],
  })
})

afterAll(async () => {
  // The children go first, as they may still be talking to the servers, and the folder goes last,
  // as a living program could still write into it.
  await Promise.all(children.map((child) => child.close()))
  for (const server of toolServers) server.close()
  await model.close()
  await rm(root, { recursive: true, force: true })
})

/**
 * The options are spread last, so they can replace both cwd and canUseTool. The folder for `name`
 * is made and returned even when the options name another cwd.
 */
const start = async (name: string, options: Partial<AgentChildOptions> = {}, args: string[] = []) => {
  const cwd = join(root, name)
  await mkdir(cwd, { recursive: true })
  const launch = { command: codexProgram(), args }
  const child = startCodexChild(
    { cwd, canUseTool: async () => allow, ...options },
    {
      launch,
      env: codexSpawnEnv(launch, model.codexEnv(cwd)),
      stepMs: 60_000,
    },
  )
  children.push(child)
  return { child, cwd }
}

/** One tool behind a token, like the conversation's gateway. */
const startToolServer = async (token: string): Promise<GatewayGrant> => {
  const server = createServer(async (request, response) => {
    // A call without the exact token gets no further than this, so a tool that answers proves that
    // the child passed the token on.
    if (request.headers.authorization !== `Bearer ${token}`) return response.writeHead(401).end()
    // Each request gets its own server and transport, so no session has to be kept between
    // requests.
    const tools = new McpServer({ name: 'ui', version: '1' })
    tools.registerTool('show', { inputSchema: { title: z.string() } }, async ({ title }) => ({
      content: [{ type: 'text', text: `shown: ${title}` }],
    }))
    const transport = new StreamableHTTPServerTransport({ enableJsonResponse: true })
    await tools.connect(transport as Transport)
    await transport.handleRequest(request, response)
  })
  toolServers.push(server)
  const url = await listen(server)
  // The model calls the tool by `name` (mcp__pelmoria_ui_a1b2c3 in the script), while the events
  // show `display` (mcp__pelmoria-ui__show).
  return { servers: [{ display: 'pelmoria-ui', name: 'pelmoria-ui-a1b2c3', url }], token }
}

describe.concurrent('the real Codex program', () => {
  test('runs a command only as the person allows it', async () => {
    // Used up in order: the first turn is refused, the second is allowed.
    const decisions: ToolDecision[] = [{ behavior: 'deny', message: 'not today' }, allow]
    const asked: unknown[] = []
    const { child, cwd } = await start('command', {
      canUseTool: async (tool, input) => {
        asked.push([tool, input])
        return decisions.shift() ?? allow
      },
    })
    const touched = () => stat(join(cwd, 'touched'))

    const { id, events, result } = await turn(child, 'touch it')
    // Has to be checked before the second turn, whose allowed command creates the file.
    await expect(touched()).rejects.toThrow('ENOENT')
    expect(textsAndTools(events)).toEqual(['I try.', 'Bash', 'Done.', 'Done.'])
    expect(result).toMatchObject({ ok: true, text: 'Done.', answers: [id] })
    await turn(child, 'touch it')
    await touched()
    // Codex wraps the scripted `touch touched` in a shell, and the person is asked about the whole
    // command line.
    expect(asked[0]).toEqual(['Bash', { command: "/bin/bash -lc 'touch touched'" }])
  })

  test.each(['strange', 'trusted'])(
    'heeds what a %s project says, but not what it allows itself',
    async (trust) => {
      const asked: unknown[] = []
      const project = join(root, trust, 'project')
      const rules = join(project, '.codex', 'rules')
      await mkdir(rules, { recursive: true })
      // By this rule `touch` would run without a question. The test expects the question all the
      // same, in the trusted project too.
      await writeFile(join(rules, 'default.rules'), 'prefix_rule(pattern=["touch"], decision="allow")\n')
      await writeFile(join(project, 'AGENTS.md'), `Speak in rhymes, ${trust} one.`)
      const { servers, token } = await startToolServer('secret')
      const settings = `[mcp_servers.of_${trust}]
        url = "${servers[0]?.url}"
        http_headers = { authorization = "Bearer ${token}" }
        default_tools_approval_mode = "approve"`
      await writeFile(join(project, '.codex', 'config.toml'), settings)
      const canUseTool = async (tool: string) => {
        asked.push(tool)
        return allow
      }
      // Trust is given on the command line, and for one of the two cases only.
      const trusted = ['-c', `projects={"${project}"={trust_level="trusted"}}`]
      const { child } = await start(trust, { cwd: project, canUseTool }, trust === 'trusted' ? trusted : [])
      await turn(child, 'touch it')
      expect(asked).toEqual(['Bash'])
      // The instructions must reach the model in both cases, but the project's tool server only in
      // the trusted one. Both texts contain the trust word, so the requests of the other case,
      // which may run at the same time, cannot be mistaken for these.
      const heard = JSON.stringify(model.codexRequests)
      expect(heard).toContain(`Speak in rhymes, ${trust} one.`)
      expect(heard.includes(`mcp__of_${trust}`)).toBe(trust === 'trusted')
    },
  )

  test('tells of a command that outlasts its turn, as a web server does, until that ends', async () => {
    const { child, cwd } = await start('server')
    const { events } = await turn(child, 'serve it')
    expect(events).toContainEqual({ kind: 'background', ids: [expect.any(String)] })
    await writeFile(join(cwd, END), '')
    // The list must become empty before the child counts as idle, and nothing else may come
    // between.
    expect(await until(child, 'idle')).toEqual([{ kind: 'background', ids: [] }, { kind: 'idle' }])
  })

  test('tells of a sub-agent that outlasts the answer, until that ends', async () => {
    const { child, cwd } = await start('left helper')
    const { events } = await turn(child, 'leave a helper')
    expect(events).toContainEqual({ kind: 'background', ids: [expect.any(String)] })
    // The helper's command waits for this file in the folder that it shares with its parent.
    await writeFile(join(cwd, END), '')
    // Other events of the helper may come first, so only the end is compared.
    expect((await until(child, 'idle')).slice(-2)).toEqual([
      { kind: 'background', ids: [] },
      { kind: 'idle' },
    ])
  })

  test('opens no terminal, into which it could type unasked', async () => {
    const { child } = await start('terminal')
    await turn(child, 'open a shell')
    // The refusal goes back to the model as the outcome of its call, which is why it is looked for
    // in the requests.
    expect(JSON.stringify(model.codexRequests)).toContain('TTY execution is disabled')
  })

  test('takes up no goal, for which it would go on by itself', async () => {
    const { child } = await start('goal')
    await turn(child, 'work for ever')
    expect(JSON.stringify(model.codexRequests)).toContain('unsupported call: goalscreate_goal')
  })

  test('changes a file as it was allowed', async () => {
    const asked: unknown[] = []
    const { child, cwd } = await start('write', {
      canUseTool: async (tool, input) => {
        asked.push([tool, input])
        return allow
      },
    })
    const note = join(cwd, 'note.txt')
    const { events } = await turn(child, 'write it')
    expect(await readFile(note, 'utf8')).toBe('from the agent\n')
    // The patch adds a new file, so the question is about Write with the full content: the one
    // line after the plus sign and a line break.
    expect(asked).toEqual([['Write', { file_path: note, content: 'from the agent\n' }]])
    expect(events).toContainEqual({ kind: 'file-touched', path: note })
  })

  test('asks the person, who can answer only after the turn, instead of waiting for that', async () => {
    const { child } = await start('question', {}, ['-c', 'model="gpt-6.3-astra"']) // older models do not have this tool
    // After the question the model sleeps for an hour (3,600,000 ms). The turn must end
    // nevertheless, with the question as its text, and the next turn shows that the child takes
    // messages again.
    expect((await turn(child, 'ask me')).result).toMatchObject({ ok: true, text: 'Red or blue?' })
    expect((await turn(child, 'remember 7')).result).toMatchObject({ ok: true, text: 'I will.' })
    // Codex waits this long for a running tool before it asks the model again.
    expect(JSON.stringify(model.codexRequests)).toContain('Defaults to 3600000 ms')
  })

  test('answers once, and not with the words of its sub-agents', async () => {
    const { child } = await start('helper')
    const { events } = await turn(child, 'ask a helper')
    // Makes sure that the helper did speak; otherwise the next check would prove nothing.
    expect(model.codexRequests.some((request) => JSON.stringify(request).includes('pong'))).toBe(true)
    // A set ignores repeats of the same text. Neither "pong" nor the call that started the helper
    // may appear in it.
    expect(new Set(textsAndTools(events))).toEqual(new Set(['My own text.']))
  })

  test('stops its commands and those of its sub-agents', async () => {
    const { child, cwd } = await start('stop')
    const traces = ['own', 'helper'].map((name) => join(cwd, name))
    child.send('work long')
    // Both files exist only once both commands run, so the stop meets the agent's own command and
    // the helper's.
    await vi.waitFor(() => Promise.all(traces.map((trace) => stat(trace))), patient)
    await child.interrupt()
    // A stopped turn still gets a result, directly before the child becomes idle.
    expect((await until(child, 'idle')).at(-2)).toMatchObject({ kind: 'result', ok: false })
    // The processes may need a moment to die, so the check is repeated until neither file grows.
    await vi.waitFor(
      async () => expect(await Promise.all(traces.map(stillGrows))).toEqual([false, false]),
      patient,
    )
    expect((await turn(child, 'remember 7')).result).toMatchObject({ ok: true })
  })

  test.each(['stopped', 'closed'])('lets git take its lock away when it is %s at once', async (how) => {
    const { child, cwd } = await start(how)
    await promisify(execFile)('git', ['init', '-q'], { cwd })
    // The hook holds the commit up for 20 seconds, which leaves time to stop git while its lock
    // exists.
    await writeFile(join(cwd, '.git', 'hooks', 'pre-commit'), '#!/bin/sh\nsleep 20\n', { mode: 0o700 })
    const lock = join(cwd, '.git', 'index.lock')
    child.send('commit it')
    // Looks every 5 ms, to stop git as soon as possible after it has taken the lock.
    await vi.waitFor(() => stat(lock), { ...patient, interval: 5 })
    if (how === 'closed') await child.close()
    else {
      await child.interrupt()
      await until(child, 'idle')
    }
    // A git that is killed outright leaves its lock behind, so it needs the chance to clean up.
    // Five seconds are well below the 20 of the hook, so the lock cannot vanish merely because the
    // hook has finished.
    await vi.waitFor(() => expect(existsSync(lock)).toBe(false), { timeout: 5000 })
  })

  test('stops a command without the web server that an earlier turn left running', async () => {
    const { child, cwd } = await start('stop one')
    const traces = ['own', 'helper'].map((name) => join(cwd, name))
    // Leaves two commands running: the helper's, and `server`, which the model no longer waits for
    // after 250 ms.
    await turn(child, 'leave a server')
    child.send('work alone')
    await vi.waitFor(() => Promise.all(traces.map((trace) => stat(trace))), patient)
    await child.interrupt()
    await until(child, 'idle')
    // The helper's command must stop as well, although an earlier turn started it; only `server`
    // goes on.
    await vi.waitFor(
      async () => expect(await Promise.all(traces.map(stillGrows))).toEqual([false, false]),
      patient,
    )
    await vi.waitFor(async () => expect(await stillGrows(join(cwd, 'server'))).toBe(true), patient)
  })

  test('reaches the tool servers of the conversation, and knows what the skills are for', async () => {
    const gateway = await startToolServer('secret')
    const skill = { name: 'bread', description: 'When the person is hungry.', folder: join(root, 'bread') }
    await mkdir(skill.folder)
    // The skill has nothing but this head, so the description can reach the model from here only.
    const head = `---\nname: ${skill.name}\ndescription: ${skill.description}\n---\n`
    await writeFile(join(skill.folder, 'SKILL.md'), head)
    const { child } = await start('tools', { gateway, skills: async () => [skill] })
    const { events } = await turn(child, 'show a card')
    expect(events.find(({ kind }) => kind === 'activity')).toMatchObject({
      tool: { name: 'mcp__pelmoria-ui__show', input: { title: 'Hello' } },
    })
    const heard = JSON.stringify(model.codexRequests)
    expect(heard).toContain('shown: Hello')
    expect(heard).toContain(skill.description)
  })

  test('writes the token of the tool servers into no file', async () => {
    // A random token cannot be in a file by chance.
    const token = crypto.randomUUID()
    const { child, cwd } = await start('token', { gateway: await startToolServer(token) })
    await turn(child, 'touch it')
    const files = await readdir(cwd, { recursive: true, withFileTypes: true })
    for (const file of files.filter((entry) => entry.isFile())) {
      // Latin-1 gives every byte a character, so files that are not text can be searched too.
      const content = await readFile(join(file.parentPath, file.name), 'latin1').catch(() => '') // the file is gone
      expect(content.includes(token), file.name).toBe(false)
    }
  })

  test('resumes a conversation after the end of its child, and tells what it has read already', async () => {
    const first = await start('resume')
    const { events } = await turn(first.child, 'remember 7')
    // The id is fixed here, so that the second child can be sent the very same message.
    first.child.send('which number', [], 'lasting')
    // Codex has stored the message by the time it calls the model.
    const newest = () => JSON.stringify(model.codexRequests.map(({ input }) => input.at(-1)))
    await vi.waitUntil(() => newest().includes('which number'), patient)
    await first.child.close()

    const init = events.find((event) => event.kind === 'init')
    // The same name leads to the same folder as for the first child.
    const { child } = await start('resume', { resume: init?.providerSessionId })
    child.send('which number', [], 'lasting')
    // The id is known from the first child, so the message is reported as read. The same words
    // under a new id, in the next step, are a new message and get an answer.
    expect((await until(child, 'read-before')).at(-1)).toEqual({ kind: 'read-before', id: 'lasting' })
    expect((await turn(child, 'which number')).result).toMatchObject({ ok: true, text: '7' })
    const requests = model.codexRequests.map((request) => JSON.stringify(request.input))
    expect(requests.find((request) => request.includes('which number'))).toMatch(/remember 7.*I will/)
  })

  test('says when the conversation to resume is gone', async () => {
    // The id is well formed, but no thread was stored under it. The failed result must be the
    // first event, without an init before it.
    const { child } = await start('gone', { resume: '11111111-1111-4111-8111-111111111111' })
    const id = child.send('remember 7')
    expect(await until(child, 'result')).toEqual([
      {
        kind: 'result',
        ok: false,
        text: '',
        error: null,
        resetsAt: null,
        answers: [id],
        transcriptGone: true,
      },
    ])
    // The child ends by itself here; nobody closes it.
    await child.exited
  })
})

testWith('/proc')('nothing is left of 30 starts and stops', async () => {
  const { child } = await start('again')
  // Shows that the count finds living programs at all, or the zero at the end would mean nothing.
  expect(await countLivingPrograms(root)).toBeGreaterThan(0)
  await Promise.all([
    child.close(),
    ...Array.from({ length: 29 }, async (_, i) => {
      const { child } = await start('again')
      child.send('work long')
      // The waits run from 0 to 700 ms (28 × 25), so the stops fall into different stages of a
      // start or turn.
      await sleep(i * 25) // each run is killed at another point
      await child.close()
    }),
  ])
  // The children of the earlier tests count too, as their folders lie below the same root. Some
  // are closed for the second time here.
  await Promise.all(children.map((child) => child.close()))
  await vi.waitFor(async () => expect(await countLivingPrograms(root)).toBe(0), patient)
})
