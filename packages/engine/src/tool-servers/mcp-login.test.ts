/*
 * Runs logins against a fake program and a fake clock, so that minutes of waiting pass at once.
 * `setUp` fixes what `authenticate` answers and shares one status object, which a test changes
 * while the login keeps polling it.
 */
import { expect, test, vi } from 'vitest'
import { FakeClock } from '../../testing/fake-clock'
import { type LoginChild, McpLogin } from './mcp-login'

const PAGE = 'https://example.com/login'

/** Prepares a login to one tool server, whose status the test sets. */
const setUp = (answer: Awaited<ReturnType<LoginChild['authenticate']>> = {}) => {
  const clock = new FakeClock()
  const server = { name: 'notes', status: 'needs-auth' }
  const close = vi.fn(async () => {})
  const openUrl = vi.fn()
  const start = vi.fn(() => ({ authenticate: async () => answer, status: async () => [server], close }))
  const logins = new McpLogin({ clock, openUrl, start })
  const login = () => {
    const done = logins.login({ name: 'notes', transport: 'http' }, '/folder', '/account')
    done.catch(() => {}) // the test checks it later
    return done
  }
  return { clock, server, close, openUrl, start, login, logins }
}

test('the person signs in on a page, and the server connects', async () => {
  const { clock, server, close, openUrl, start, login } = setUp({ authUrl: PAGE, requiresUserAction: true })
  const done = login()
  // Lets the login open the page and set its deadline before any time passes.
  await clock.advance(0)
  expect(start).toHaveBeenCalledWith('/folder', '/account')
  expect(openUrl).toHaveBeenCalledWith(PAGE)
  await expect(login()).rejects.toThrow('이미 로그인하는 중이에요 · notes')

  server.status = 'failed' // until the person has signed in
  // A 'failed' status does not end the login while the person still has something to do, and one
  // minute is well below the limit of five.
  await clock.advance(60_000)
  expect(close).not.toHaveBeenCalled()
  server.status = 'connected'
  // One polling interval, enough for the next look to find 'connected'.
  await clock.advance(1500)
  await done
  expect([close.mock.calls.length, clock.waiting]).toEqual([1, 0])
})

// Each case ends at a different point: 'failed' at the first poll, as no person is needed;
// 'needs-auth' at the deadline, after 300,000 ms; and the file address before polling begins.
test.each([
  ['the server cannot be reached', {}, 'failed', '로그인한 뒤에도 연결하지 못했어요 · notes'],
  ['the person does nothing', { requiresUserAction: true }, 'needs-auth', '로그인을 마치지 못했어요'],
  ['the page is none of the web', { authUrl: 'file:///bin/sh' }, 'needs-auth', '웹 주소(https)가 아니어서'],
])('fails when %s', async (_what, answer, status, why) => {
  const { clock, server, close, openUrl, login } = setUp(answer)
  server.status = status
  const done = login()
  await clock.advance(0)
  await clock.advance(5 * 60_000)
  await expect(done).rejects.toThrow(why)
  expect(close).toHaveBeenCalledOnce()
  expect(openUrl).not.toHaveBeenCalled()
})

test('a server that is a program of this PC has no login', async () => {
  const { logins, start } = setUp()
  await expect(logins.login({ name: 'notes', transport: 'stdio' }, '/', '/')).rejects.toThrow(
    '원격 서버가 아니에요',
  )
  expect(start).not.toHaveBeenCalled()
})
