/*
 * Signs in with real child processes, covering a missing installation, a program that cannot start
 * and one that ends normally.
 */
import { expect, test, vi } from 'vitest'
import { startCodexLogin } from './codex-login'
import { CODEX_COPY } from './texts'

test('the sign-in says whether it could be started, and later that it has ended', async () => {
  const ended = vi.fn()
  expect(await startCodexLogin('not-installed', ended)).toEqual({
    ok: false,
    message: CODEX_COPY.notInstalled,
  })
  expect(await startCodexLogin({ command: '/no/codex', args: [] }, ended)).toEqual({
    ok: false,
    message: CODEX_COPY.loginFailed,
  })
  // Node.js plays Codex here: its exit code is 0 only if 'login' was added as the argument.
  const program = {
    command: process.execPath,
    args: ['-e', 'process.exitCode = Number(process.argv[1] !== "login")'],
  }
  expect(ended).not.toHaveBeenCalled()
  expect(await startCodexLogin(program, ended)).toEqual({ ok: true, message: CODEX_COPY.loginStarted })
  // The exit may come after the promise has resolved, hence the polling.
  await expect.poll(() => ended).toHaveBeenCalled()
})
