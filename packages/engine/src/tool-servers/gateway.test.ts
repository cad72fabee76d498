/*
 * Drives a running gateway over HTTP, partly through the official MCP client and partly with raw
 * requests that give control over headers, ids and bodies. `open` starts the gateway and hands out
 * its consent mock, its server map and the words that the tool received; `connect` and `begin`
 * build their requests from these. Because the tool records its words, a test can tell a call that
 * ran from one that was merely allowed.
 */
import { type IncomingMessage, request } from 'node:http'
import { text } from 'node:stream/consumers'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { ToolDecision } from '../agents'
import { type GatewayOptions, type ServerEntry, startGateway } from './gateway'
import { toolServer, toolText } from './tool-server'

const KEY = 'project:a'

/** A gateway for two conversations. Each has a server that repeats its input. */
const open = async (more: Partial<GatewayOptions> = {}) => {
  const said: string[] = []
  const echo: ServerEntry = {
    name: 'echo',
    // The gateway asks for a server more than once during a tool call and gets a new one each
    // time. `said` therefore lives outside and collects the words of both conversations.
    server: () =>
      toolServer('echo', '', ({ tool, z }) => [
        tool('say', 'Repeats', { words: z.string() }, async ({ words }) => {
          said.push(words)
          return toolText(words)
        }),
      ]),
  }
  // The gateway looks here at the start of a request and again after consent, so a test can switch
  // a server off in the middle of a call.
  const servers = new Map([
    [KEY, [echo]],
    ['project:b', [echo]],
  ])
  const decide = vi.fn(async (..._: Parameters<GatewayOptions['decide']>): Promise<ToolDecision> => {
    return { behavior: 'allow' }
  })
  // `more` comes last so that a test can replace any of the defaults.
  const gateway = await startGateway({ decide, servers: (key) => servers.get(key) ?? [], ...more })
  onTestFinished(() => gateway.close())
  return { gateway, decide, servers, said }
}

type Opened = Awaited<ReturnType<typeof open>>

/** The client of the official MCP library, connected with the data that an agent receives. */
const connect = async ({ gateway }: Opened) => {
  const client = new Client({ name: 'agent', version: '1' })
  const headers = { authorization: `Bearer ${gateway.token(KEY)}` }
  await client.connect(
    new StreamableHTTPClientTransport(new URL(gateway.url(KEY, 'echo')), { requestInit: { headers } }),
  )
  onTestFinished(() => client.close())
  return client
}

interface Sent {
  headers?: Record<string, string>
  method?: string
  url?: string
  body?: string | Buffer
}

/** Sends a request as any program on this PC could. Resolves when the answer begins. */
const begin = ({ gateway }: Opened, { headers, method = 'POST', url, body = '' }: Sent = {}) =>
  new Promise<IncomingMessage>((resolve, reject) => {
    // Header names are in lower case here and in the tests, so a given header replaces its default
    // instead of standing beside it.
    const defaults = {
      authorization: `Bearer ${gateway.token(KEY)}`,
      'content-type': 'application/json',
      accept: 'application/json, text/event-stream',
    }
    request(url ?? gateway.url(KEY, 'echo'), { method, headers: { ...defaults, ...headers } }, resolve)
      .on('error', reject)
      .end(body)
  })

/**
 * Waits for the whole answer, unlike `begin`. An empty body stays an empty string, since
 * `JSON.parse` would throw on it, and spaces sent by `keepAlive` before the JSON do no harm.
 */
const send = async (opened: Opened, sent?: Sent): Promise<{ status?: number; body: unknown }> => {
  const answer = await begin(opened, sent)
  const said = await text(answer)
  return { status: answer.statusCode, body: said && JSON.parse(said) }
}

/**
 * The fixed id lets two calls collide and lets a cancellation name them. A call without an id
 * needs null, because undefined would bring back the 7.
 */
const call = (params: unknown, id: unknown = 7) =>
  JSON.stringify({ jsonrpc: '2.0', id, method: 'tools/call', params })

test('an agent finds its tools and calls them, each call with consent', async () => {
  const opened = await open()
  const { decide } = opened
  const client = await connect(opened)
  expect((await client.listTools()).tools).toMatchObject([{ name: 'say' }])
  const say = async () => (await client.callTool({ name: 'say', arguments: { words: 'hello' } })) as object

  expect(await say()).toMatchObject({ content: [{ text: 'hello' }] })
  // The person is asked about the plain name 'echo', without the suffix that the address contains.
  expect(decide).toHaveBeenLastCalledWith(KEY, 'mcp__echo__say', { words: 'hello' }, expect.anything())
  // The changed input runs in place of 'hello'. Half a surrogate pair has no UTF-8 form, so it
  // comes back as U+FFFD instead of breaking the answer.
  decide.mockResolvedValueOnce({ behavior: 'allow', updatedInput: { words: 'half an \ud83d' } })
  expect(await say()).toMatchObject({ content: [{ text: 'half an \ufffd' }] })
  // A denial is a normal result marked `isError`, so `callTool` resolves and the agent can read
  // the reason.
  decide.mockResolvedValueOnce({ behavior: 'deny', message: '사용자가 거절했어요' })
  expect(await say()).toEqual({ content: [{ type: 'text', text: '사용자가 거절했어요' }], isError: true })
})

// The order of the checks shows in the statuses: host, origin, method, token, then the path. The
// browser page has no valid token either, yet gets 403 and not 401. The token of project:b is
// valid, but its own suffix does not match the address of project:a, hence 404.
test.each<[string, number, unknown, (opened: Opened) => Sent]>([
  ['another host name', 421, 'wrong host', () => ({ headers: { host: 'example.com' } })],
  ['a page of a browser', 403, 'no browsers', () => ({ headers: { origin: 'null', authorization: '' } })],
  ['a channel for events', 405, 'POST only', () => ({ method: 'GET' })],
  ['no token', 401, 'unknown token', () => ({ headers: { authorization: 'Bearer ' } })],
  [
    'the token of an earlier agent',
    401,
    'unknown token',
    ({ gateway }) => {
      // Read before `rotate`, because afterwards `token` would return the new one.
      const authorization = `Bearer ${gateway.token(KEY)}`
      gateway.rotate(KEY)
      return { headers: { authorization } }
    },
  ],
  [
    'the token of another conversation',
    404,
    'not found',
    ({ gateway }) => ({ headers: { authorization: `Bearer ${gateway.token('project:b')}` } }),
  ],
  ['a server without the mark', 404, 'not found', ({ gateway }) => ({ url: gateway.url(KEY, 'none') })],
])('refuses %s', async (_what, status, error, ask) => {
  const opened = await open()
  expect(await send(opened, ask(opened))).toEqual({ status, body: { error } })
})

// The status tells whether the message could be accepted as a request: an unknown method, bad
// params or an unknown tool travel as an RPC error with status 200, the others with 400 or 413.
// The large body is one byte over 4,000,000.
test.each<[string, number, number, string, string | Buffer]>([
  ['what is no JSON', 400, -32700, 'Parse error', '{'],
  ['several messages at once', 400, -32600, 'batches are not accepted', '[]'],
  ['no message', 400, -32600, 'Invalid Request', 'null'],
  ['more than 4 MB', 413, -32600, 'too large', Buffer.alloc(4_000_001, ' ')],
  ['other methods', 200, -32601, 'Method not found', '{"method":"resources/list"}'],
  ['a call with a list as its input', 200, -32602, 'Invalid params', call({ name: 'say', arguments: [] })],
  ['a call that wants no answer', 400, -32600, 'tools/call needs an id', call({ name: 'say' }, null)],
  ['a tool that is not there', 200, -32602, 'Unknown tool: sing', call({ name: 'sing' })],
])('refuses %s, and asks nobody', async (_what, status, code, message, body) => {
  const opened = await open()
  expect(await send(opened, { body })).toMatchObject({ status, body: { error: { code, message } } })
  expect(opened.decide).not.toHaveBeenCalled()
})

test('a call that is allowed after its agent hung up runs no more', async () => {
  const opened = await open()
  const sayCall = (words: string) => ({ name: 'say', arguments: { words } })
  const leaving = await connect(opened)
  let allow = () => {}
  const asked = new Promise<void>((resolve) => {
    opened.decide.mockImplementationOnce(() => {
      resolve()
      return new Promise((decided) => {
        allow = () => decided({ behavior: 'allow' })
      })
    })
  })
  // Closing the client rejects this call, and an unhandled rejection would fail the test run.
  leaving.callTool(sayCall('too late')).catch(() => {})
  // The client may leave only once the gateway is waiting for consent, otherwise the check after
  // the decision would not be reached.
  await asked
  await leaving.close()

  const staying = await connect(opened)
  allow()
  // A complete second call gives the first one time to run if it were still going to, and proves
  // that the tool does record words.
  await staying.callTool(sayCall('hello'))
  expect(opened.said).toEqual(['hello'])
})

// With 60,000 ms no space has been sent when the call times out after 100 ms, so the status is
// still open. With 5 ms the headers with status 200 are already out, and `endWithoutResult` has to
// end the answer in another way.
test.each([
  ['before its answer has begun', 60_000],
  ['after that', 5],
])(
  'a call that its agent gave up on %s runs no more, while the others still count',
  async (_when, aliveMs) => {
    const opened = await open({ aliveMs })
    const client = await connect(opened)
    const errors: Error[] = []
    client.onerror = (error) => errors.push(error)
    const asked: { signal: AbortSignal; allow(): void }[] = []
    opened.decide.mockImplementation(
      (_key, _tool, _input, signal) =>
        new Promise((decided) => {
          asked.push({ signal, allow: () => decided({ behavior: 'allow' }) })
        }),
    )
    const say = (words: string, timeout?: number) =>
      client.callTool({ name: 'say', arguments: { words } }, undefined, { timeout })
    const other = say('still wanted')
    // Fixes the order, so that `asked[0]` is the wanted call and `asked[1]` the one that times
    // out.
    await vi.waitFor(() => expect(asked).toHaveLength(1))
    await expect(say('too late', 100)).rejects.toThrow('timed out')
    // The client rejects on its own side first; its cancellation reaches the gateway in a separate
    // request, so this has to wait.
    await vi.waitFor(() => expect(asked[1]?.signal.aborted).toBe(true))
    expect(asked[0]?.signal.aborted).toBe(false)
    // Allows the cancelled call as well: its aborted signal must stop it, not a missing decision.
    for (const { allow } of asked) allow()
    expect(await other).toMatchObject({ content: [{ text: 'still wanted' }] })
    expect(opened.said).toEqual(['still wanted'])
    expect(errors).toEqual([]) // after an error some agents treat the server as disconnected
  },
)

test('of two calls with the same id, the one that has waited longer is given up', async () => {
  const opened = await open()
  const signals: AbortSignal[] = []
  opened.decide.mockImplementation((_key, _tool, _input, signal) => {
    signals.push(signal)
    return new Promise(() => {})
  })
  // Sends the second call only after the first has been asked about, so `signals[0]` belongs to
  // the older one.
  for (const count of [1, 2]) {
    send(opened, { body: call({ name: 'say', arguments: {} }) }).catch(() => {})
    await vi.waitFor(() => expect(signals).toHaveLength(count))
  }
  const params = { requestId: 7 }
  // The id 7 fits both calls, but one cancellation may end only one of them. The gateway handles
  // it before it answers, so the signals can be checked as soon as `begin` resolves.
  await begin(opened, { body: JSON.stringify({ jsonrpc: '2.0', method: 'notifications/cancelled', params }) })
  expect(signals.map(({ aborted }) => aborted)).toEqual([true, false])
})

test.each<[ToolDecision, object]>([
  [{ behavior: 'allow' }, { content: [{ type: 'text', text: 'hello' }] }],
  [
    { behavior: 'deny', message: '싫어요' },
    { content: [{ type: 'text', text: '싫어요' }], isError: true },
  ],
])(
  'an answer begins while the person still thinks, or its agent would give up: %j',
  async (decision, result) => {
    const opened = await open({ aliveMs: 10 })
    let decide = (_: ToolDecision): void => {}
    opened.decide.mockReturnValueOnce(
      new Promise((resolve) => {
        decide = resolve
      }),
    )
    const answer = await begin(opened, { body: call({ name: 'say', arguments: { words: 'hello' } }) })
    // Reached only because a space was sent after about 10 ms and brought the headers with it.
    // Without that, `begin` would wait for a decision that is not made until here.
    decide(decision)
    expect(JSON.parse(await text(answer))).toEqual({ jsonrpc: '2.0', id: 7, result })
  },
)

test('a request that never ends is cut off', async () => {
  const opened = await open({ receiveMs: 100 })
  // Promises ten bytes and sends one, so the headers are complete and it is the wait for the body
  // that runs out after 100 ms.
  const { status } = await send(opened, { headers: { 'content-length': '10' }, body: '{' })
  expect(status).toBe(408)
})

test.each<[string, (opened: Opened) => unknown]>([
  ['the agent was replaced', ({ gateway }) => gateway.rotate(KEY)],
  ['the person switched the tool off', ({ servers }) => servers.set(KEY, [])],
])('a call that is allowed after %s runs no more', async (_what, happen) => {
  const opened = await open()
  // The change happens inside `decide`, after the first look at token and servers. Only the second
  // look can notice it: `rotate` makes the access invalid, and the empty list no longer has
  // 'echo'.
  opened.decide.mockImplementationOnce(async () => {
    happen(opened)
    return { behavior: 'allow' }
  })
  const answer = await send(opened, { body: call({ name: 'say', arguments: { words: 'hello' } }) })
  expect(answer).toEqual({ status: 410, body: { error: 'gone' } })
})
