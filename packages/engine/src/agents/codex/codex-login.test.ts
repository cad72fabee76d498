import { expect, test } from 'vitest'
import { startCodexLogin } from './codex-login'
import { CODEX_COPY } from './texts'

test('the sign-in says only whether it could be started', async () => {
  expect(await startCodexLogin('not-installed')).toEqual({ ok: false, message: CODEX_COPY.notInstalled })
  expect(await startCodexLogin({ command: '/no/codex', args: [] })).toEqual({
    ok: false,
    message: CODEX_COPY.loginFailed,
  })
  const program = {
    command: process.execPath,
    args: ['-e', 'process.exitCode = Number(process.argv[1] !== "login")'],
  }
  expect(await startCodexLogin(program)).toEqual({ ok: true, message: CODEX_COPY.loginStarted })
})
