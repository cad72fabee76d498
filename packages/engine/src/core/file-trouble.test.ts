/*
 * Checks which Korean sentence replaces a raw error, and when the original text stays: for
 * hand-made errors, real `fetch` failures against a local server, and program output.
 */
import { createServer } from 'node:http'
import { listen } from '@pelmoria/stand-ins/listen'
import { expect, onTestFinished, test } from 'vitest'
import { failureText } from './file-trouble'
import { LINE_BLOCKED, networkTroubleIn } from './line-trouble'

// EACCES counts only with a path and outside a spawn, so the last two rows keep their own text.
test.each([
  [{ code: 'EPERM', syscall: 'open', path: '/a.md' }, /^파일이나 폴더를 쓸 수 없어요/],
  [{ code: 'SQLITE_READONLY' }, /^파일이나 폴더를 쓸 수 없어요/],
  [{ code: 'ENOSPC', syscall: 'write' }, /^디스크가 가득/],
  [{ code: 'EACCES', syscall: 'spawn uv', path: 'uv' }, /^EACCES/],
  [{ code: 'EACCES', syscall: 'listen' }, /^EACCES/],
])('the failure %j is told as %s', (fields, text) => {
  expect(failureText(Object.assign(new Error(fields.code), fields))).toMatch(text)
})

test('a request that the network stopped is told in words that help', async () => {
  const server = createServer((_, response) => response.end('<!doctype html><p>차단</p>'))
  onTestFinished(() => void server.close())
  const url = await listen(server)
  const failure = (work: Promise<unknown>) => work.then(() => '', failureText)
  expect(await failure(fetch(url).then((answer) => answer.json()))).toBe(LINE_BLOCKED)
  // Ending kept-alive connections too forces the next `fetch` to connect anew and be refused.
  server.close().closeAllConnections()
  expect(await failure(fetch(url))).toMatch(/^인터넷에 연결하지 못했어요/)
  expect(await failure(fetch('no address'))).toMatch(/^Failed to parse/)
})

// Exit code 56 with a 407 fits both the proxy and the offline pattern; the proxy message wins
// because company patterns are tried first.
test.each([
  ['curl: (60) SSL certificate problem: unable to get local issuer certificate', /인증서/],
  ['error: Request failed\n  Caused by: invalid peer certificate: UnknownIssuer', /인증서/],
  ['curl: (56) CONNECT tunnel failed, response 407', /^프록시/],
  ['curl: (6) Could not resolve host: example.com', /^인터넷/],
  ['error: no such version', /undefined/],
])('what a program says of the network, %j, is told as %s', (said, text) => {
  expect(String(networkTroubleIn(said))).toMatch(text)
})
