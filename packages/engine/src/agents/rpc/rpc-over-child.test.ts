/*
 * Exercises `rpcOverChild` without a real process: three in-memory streams stand in for the pipes,
 * and a promise that the test resolves stands in for the exit. A test writes output lines, lets
 * the event loop turn once so that streams and promises can react, and then compares what arrived
 * on the input or how the requests settled. Exit and end of output are triggered separately,
 * because the peer closes only after both or after a time limit.
 */
import { PassThrough } from 'node:stream'
import { setImmediate as settled } from 'node:timers/promises'
import { afterEach, expect, test, vi } from 'vitest'
import { RpcError } from './rpc-error'
import { rpcOverChild } from './rpc-over-child'

// Runs even after a failed test, so that fake timers never leak into tests that wait in real time.
afterEach(() => {
  vi.useRealTimers()
})

/** A program that the test simulates: `say` writes its output, `heard` is the input that it received. */
const startPeer = () => {
  const [stdin, stdout, stderr] = [new PassThrough(), new PassThrough(), new PassThrough()]
  // The promise runs its callback at once, so `exit` is already the real resolver when it is
  // returned below.
  let exit: (code: number | null) => void = () => {}
  const exited = new Promise<number | null>((resolve) => {
    exit = resolve
  })
  const peer = rpcOverChild({ stdin, stdout, stderr, exited })
  let heard = ''
  // The listener also keeps the stream flowing; `setEncoding` joins characters whose bytes are
  // split between chunks.
  stdin.setEncoding('utf8').on('data', (text) => {
    heard += text
  })
  return {
    peer,
    stdin,
    stdout,
    stderr,
    exit,
    // All lines go out in a single write, so the reader has to split one chunk into messages
    // itself.
    async say(...lines: string[]) {
      stdout.write(lines.map((line) => `${line}\n`).join(''))
      await settled()
    },
    heard: () => heard.split('\n').filter(Boolean),
  }
}

// Undefined params vanish in `JSON.stringify`, while null stays. The line break inside a string is
// escaped, so the message still takes one line, and the lone half of a pair becomes U+FFFD.
test('writes one message a line, with params only where there are any', async () => {
  const { peer, heard } = startPeer()
  peer.request('a').catch(() => {})
  peer.request('b', null).catch(() => {})
  peer.notify('c', { x: ['한\n글', '👍 \ud83d'] }) // Codex cannot read half of a surrogate pair.
  await settled()
  expect(heard()).toEqual([
    '{"id":1,"method":"a"}',
    '{"id":2,"method":"b","params":null}',
    '{"method":"c","params":{"x":["한\\n글","👍 \ufffd"]}}',
  ])
})

// Each row gives the line that settles request 1 and the expected outcome. `"error":null` counts
// as success, and an empty error object gets code -32603 and an empty message.
test.each([
  ['a result', '{"id":1,"result":5}', 5],
  ['a result beside an empty error', '{"jsonrpc":"2.0","id":1,"error":null,"result":{"a":1}}', { a: 1 }],
  ['an error', '{"id":1,"error":{"code":-1,"message":"no","data":[2]}}', new RpcError(-1, 'no', [2])],
  ['an error that says nothing', '{"id":1,"error":{}}', new RpcError(-32603, '')],
])('a request ends with %s, past all that is no answer to it', async (_, line, outcome) => {
  const { peer, say } = startPeer()
  const answer = peer.request('x').catch((error) => error)
  // None of the first six lines may settle the request: the string "1" is another key than the
  // number 1, and id 9 was never sent. The answer comes twice to show that a repeated one is
  // ignored.
  await say('', 'Starting…', 'null', '[{"id":1}]', '{"id":"1","result":0}', '{"id":9,"result":0}', line, line)
  expect(await answer).toEqual(outcome)
})

// Writing single bytes splits 한, which takes three in UTF-8. The lines end in CR LF, in CR alone
// and in nothing, while U+2028 must not end one. The third message counts as a notification
// although it has an `id`, since that is null.
test('lines may arrive in pieces, end in any way and hold rare characters', async () => {
  const { peer, stdout } = startPeer()
  const seen: unknown[] = []
  peer.onNotification((method, params) => {
    seen.push(params)
    if (method === 'bad') throw new Error('in a handler')
  })
  const bytes = Buffer.from(
    '{"method":"bad","params":"한"}\r\n{"method":"m","params":"\u2028"}\r{"method":"m","id":null,"params":3}',
  )
  for (const byte of bytes) stdout.write(Buffer.of(byte))
  stdout.end()
  await vi.waitFor(() => expect(seen).toEqual(['한', '\u2028', 3]))
})

// The early request meets the default handler, as none is set yet. The slow one has the falsy id 0
// and still gets its answer, last of all, because nothing queues behind it. An undefined result is
// sent as null, and the text of an ordinary error stays inside.
test('answers requests, each when it is done', async () => {
  const { peer, say, heard } = startPeer()
  await say('{"id":"early","method":"x/y"}')
  peer.onRequest(async (method, params, id) => {
    if (method === 'slow') await settled()
    if (method === 'fails') throw new Error('secret detail')
    if (method === 'refuses') throw new RpcError(-5, 'no', { why: 1 })
    return params && { params, id }
  })
  await say(
    '{"id":0,"method":"slow","params":[1]}',
    '{"id":1,"method":"fails"}',
    '{"id":2,"method":"refuses"}',
    '{"id":3,"method":"empty"}',
  )
  await settled()
  expect(heard().map((line) => JSON.parse(line))).toEqual([
    { id: 'early', error: { code: -32601, message: 'Method not found: x/y' } },
    { id: 1, error: { code: -32603, message: 'Internal error' } },
    { id: 2, error: { code: -5, message: 'no', data: { why: 1 } } },
    { id: 3, result: null },
    { id: 0, result: { params: [1], id: 0 } },
  ])
})

// The exit comes first and the output ends later, so request 1 still gets its result. Of ten
// stderr lines the last eight remain, 3 to 10, and the tenth is cut to 500 characters: "10" and
// 498 dashes.
test('an answer still in the pipe when the program exits is taken; then every request fails', async () => {
  const { peer, exit, stdout, stderr, heard } = startPeer()
  const [first, second] = [peer.request('a'), peer.request('b').catch((error) => error)]
  exit(3)
  await settled()
  for (let i = 1; i <= 10; i++) stderr.write(`${i}${'-'.repeat(i === 10 ? 600 : 1)}\n`)
  stderr.end()
  stdout.end('{"id":1,"result":"late"}')
  expect(await first).toBe('late')
  expect(await second).toEqual(new RpcError(-32000, 'child exited'))
  const { code, stderrTail } = await peer.closed
  expect(code).toBe(3)
  expect(stderrTail.split('\n')).toEqual([...'3456789'].map((n) => `${n}-`).concat(`10${'-'.repeat(498)}`))
  await expect(peer.request('c')).rejects.toThrow('child exited')
  expect(peer.notify('d')).toBe(false)
  // Still the two first requests: nothing was written for `c` and `d`.
  expect(heard()).toHaveLength(2)
})

// The streams are never ended here, so only the limit of 2000 ms closes the peer: not yet after
// 1999 ms, but one millisecond later.
test('output that something else keeps open is waited for a short time only', async () => {
  vi.useFakeTimers()
  const { peer, exit } = startPeer()
  const answer = peer.request('a').catch((error) => error.message)
  const early = vi.fn()
  peer.closed.then(early)
  exit(null)
  await vi.advanceTimersByTimeAsync(1999)
  expect(early).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(await answer).toBe('child exited')
  expect(await peer.closed).toEqual({ code: null, stderrTail: '' })
})

// The exit has not happened, so the error names the closed input and not an exited child.
test('a program that no longer reads is told nothing', async () => {
  const { peer, stdin } = startPeer()
  stdin.destroy(new Error('EPIPE'))
  expect(peer.notify('a')).toBe(false)
  await expect(peer.request('b')).rejects.toEqual(new RpcError(-32000, 'child stdin is closed'))
})
