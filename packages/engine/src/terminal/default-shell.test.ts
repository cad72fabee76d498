/*
 * Checks which shell is started on each platform and which variables it is given.
 */
import { expect, test } from 'vitest'
import { defaultShell, shellEnv } from './default-shell'

// `process.execPath` serves as a file that surely exists. It need not be a shell, because only its
// existence is checked. Windows ignores SHELL.
test.each([
  ['linux', process.execPath, process.execPath, '-l'],
  ['linux', '/no/such/shell', '/bin/bash', '-l'],
  ['darwin', undefined, '/bin/zsh', '-l'],
  ['win32', process.execPath, 'powershell.exe', '-NoLogo'],
] as const)('on %s with SHELL=%s', (platform, SHELL, program, arg) => {
  expect(defaultShell({ SHELL }, platform)).toEqual({ program, args: [arg] })
})

test('a shell gets none of the application’s own variables, and Korean only when no language is set', () => {
  const own = {
    HOME: '/h',
    LANG: '',
    TERM: 'dumb',
    PELMORIA_APP_POPUP_SECRET: 's',
    TERM_PROGRAM: 'Apple_Terminal',
  }
  // TERM is replaced even though it was set, because the fixed values are applied last.
  expect(shellEnv(own)).toEqual({
    HOME: '/h',
    LANG: 'ko_KR.UTF-8',
    TERM: 'xterm-256color',
    COLORTERM: 'truecolor',
  })
  // One of the locale variables is enough to keep the Korean default out.
  expect(shellEnv({ LC_CTYPE: 'C' })).not.toHaveProperty('LANG')
  expect(shellEnv({}, 'win32')).toHaveProperty('PSExecutionPolicyPreference', 'RemoteSigned')
})
