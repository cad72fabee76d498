/*
 * Tests how the host answers the messages of a view, and the policy that a view gets. `send` runs
 * one message against a fake host and records two things: what is posted back to the view, and
 * what the host is asked to do. `request` builds on it for calls that expect an answer, and the
 * tables run through it or through `send`. Each call gets a fresh limit unless a test passes its
 * own, so cases do not use up each other's calls.
 */
import { expect, test } from 'vitest'
import { APP_FRAME_COPY } from './texts'
import { viewCsp } from './view-csp'
import { CallLimit, handleViewMessage, type ViewHost } from './view-host'

const view = {
  uri: 'ui://shop/basket',
  html: 'page',
  csp: { connectDomains: [], resourceDomains: [], frameDomains: [], baseUriDomains: [] },
  prefersBorder: true,
}

/**
 * Sends a message from the view. Returns the messages posted to the view, and the arguments of the other host calls.
 */
const send = async (
  data: object,
  { calls = new CallLimit(), ...changes }: Partial<ViewHost> & { calls?: CallLimit } = {},
) => {
  const posted: object[] = []
  const done: unknown[] = []
  await handleViewMessage(
    data,
    {
      card: {
        server: 'shop',
        tool: 'basket',
        resourceUri: view.uri,
        title: '',
        input: { a: 1 },
        result: { content: [] },
      },
      view,
      displayMode: 'inline',
      post: (message) => posted.push(message),
      // Echoes its input, so that a test can see which tool and arguments came through.
      callTool: async (tool, args) => ({ tool, args }),
      readResource: async () => view,
      openLink: (address) => done.push(address),
      followUp: (text) => done.push(text),
      // Acts as if the person had just done something in the view.
      consumeAct: () => true,
      setDisplayMode: (mode) => done.push(mode),
      setHeight: (height) => done.push(height),
      ...changes,
    },
    calls,
  )
  return { posted, done }
}

const request = async (method: string, params?: object, host?: Parameters<typeof send>[1]) => {
  const { posted, done } = await send({ jsonrpc: '2.0', id: 1, method, params }, host)
  // Takes the first posted message as the response, so a request that gets none fails here.
  const [{ result, error }] = posted as [{ result?: unknown; error?: { code: number; message: string } }]
  // An error is flattened to its code and message, which lets the table hold results and errors in
  // one column.
  return { answer: error ? [error.code, error.message] : result, done }
}

const text = (text: string) => ({ type: 'text', text })

// Each row has the method, its params, the expected answer and the expected host calls, none by
// default. Some rows pin down edge cases: arguments that are an array become `{}`, a link is
// passed on as written, a text of 5000 characters is cut to 4000, and the unknown mode "pip" gives
// "inline". "constructor" must not be found as a method, although every plain object inherits a
// property of that name.
test.each<[string, object | undefined, unknown, unknown[]?]>([
  ['ping', undefined, {}],
  ['tools/call', { name: 'put', arguments: ['pear'] }, { tool: 'put', args: {} }],
  ['tools/call', {}, [-32602, 'name is required']],
  [
    'resources/read',
    { uri: view.uri },
    { contents: [{ uri: view.uri, mimeType: 'text/html;profile=mcp-app', text: 'page' }] },
  ],
  ['resources/read', { uri: 1 }, [-32602, 'uri is required']],
  ['ui/open-link', { url: 'HTTPS://shop.example' }, {}, ['HTTPS://shop.example']],
  ['ui/open-link', { url: 'https:///shop' }, [-32000, 'Invalid URL']],
  ['ui/open-link', { url: 'javascript:alert(1)' }, [-32000, 'Invalid URL']],
  ['ui/message', { content: [text(' 하나'), { type: 'image' }, text('둘 ')] }, {}, ['하나\n둘']],
  ['ui/message', { content: text('x'.repeat(5000)) }, {}, ['x'.repeat(4000)]],
  ['ui/message', { content: [{ type: 'image' }] }, [-32000, 'Message sending denied']],
  ['ui/request-display-mode', { mode: 'pip' }, { mode: 'inline' }, ['inline']],
  ['ui/request-display-mode', { mode: 'fullscreen' }, { mode: 'fullscreen' }, ['fullscreen']],
  ['constructor', undefined, [-32601, 'Method not found: constructor']],
])('a view that asks %s %j', async (method, params, answer, done = []) => {
  expect(await request(method, params)).toEqual({ answer, done })
})

test('a failure of a tool reaches the view in its own words', async () => {
  const callTool = async () => {
    throw new Error('거절했어요')
  }
  // The message of the thrown error is passed on unchanged, with the general code -32000.
  expect((await request('tools/call', { name: 'put' }, { callTool })).answer).toEqual([-32000, '거절했어요'])
  expect((await request('ui/message', { content: text('hi') }, { followUp: undefined })).answer).toEqual([
    -32000,
    'Message sending denied',
  ])
})

test('a view calls 30 tools in a minute, those without a name included', async () => {
  const calls = new CallLimit()
  for (let n = 0; n < 30; n++) calls.tryAcquire(1000)
  // The 30 calls at 1000 ms still count exactly 60 seconds later, at 61,000, and stop counting one
  // millisecond after that.
  expect([calls.tryAcquire(61_000), calls.tryAcquire(61_001)]).toEqual([false, true])

  const full = new CallLimit()
  // These calls are refused for the missing name but still use up the limit, so the valid call
  // after them fails.
  for (let n = 0; n < 30; n++) await request('tools/call', {}, { calls: full })
  expect((await request('tools/call', { name: 'put' }, { calls: full })).answer).toEqual([
    -32000,
    APP_FRAME_COPY.tooMany,
  ])
})

// Heights are kept between 120 and 640. A numeric string is converted, and a value that is no
// number sets nothing.
test.each<[unknown, number[]]>([
  [50, [120]],
  [1000, [640]],
  ['300', [300]],
  ['tall', []],
])('a view of height %j', async (height, done) => {
  const method = 'ui/notifications/size-changed'
  // A notification, since its id is not valid: it gets no response.
  expect(await send({ jsonrpc: '2.0', id: null, method, params: { height } })).toEqual({ posted: [], done })
})

test('a policy names only plain origins', () => {
  // The trailing slash and the lone quote make two entries that are no plain origins. Both are
  // dropped, which leaves the list for connections empty, so `connect-src` becomes 'none'.
  const csp = {
    ...view.csp,
    connectDomains: ['https://a.example/'],
    resourceDomains: ['https://b.example', '"'],
  }
  expect(viewCsp(csp)).toBe(
    "default-src 'none'; script-src 'unsafe-inline' https://b.example; style-src 'unsafe-inline' https://b.example; " +
      'img-src data: blob: https://b.example; font-src data: https://b.example; media-src data: blob: https://b.example; ' +
      "connect-src 'none'; frame-src 'none'; base-uri 'none'; object-src 'none'; form-action 'none'",
  )
})
