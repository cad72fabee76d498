/*
 * Checks which command `resolveCodexWhy` picks when the platform, the existing files and the
 * search results are all handed in, so each case describes its own machine.
 */
import { expect, test } from 'vitest'
import { resolveCodexWhy } from './codex-launch'

const NPM = 'C:\\npm'
const PACKAGE = `${NPM}\\node_modules\\@openai\\codex`
const SCRIPT = `${PACKAGE}\\bin\\codex.js`
const NATIVE = `${NPM}\\node_modules\\@openai\\codex-win32-arm64\\vendor\\aarch64-pc-windows-msvc\\bin\\codex.exe`

const onWindows = (arch: string, ...files: string[]) =>
  resolveCodexWhy({
    platform: 'win32',
    arch,
    exists: (path) => files.includes(path),
    nodePath: () => 'node.exe',
    findOnPath: () => `${NPM}\\codex.cmd`,
    toolCommand: () => null,
  })

test('behind a shim the native program runs, else the script', () => {
  expect(onWindows('arm64', SCRIPT, NATIVE)).toEqual({
    command: NATIVE,
    args: [],
    env: { CODEX_MANAGED_BY_NPM: '1', CODEX_MANAGED_PACKAGE_ROOT: PACKAGE },
  })
  // The arm64 program does not count for x64, so the script runs with Node.js. For ia32 no native
  // target is known at all.
  expect(onWindows('x64', SCRIPT, NATIVE)).toEqual({ command: 'node.exe', args: [SCRIPT] })
  expect(onWindows('ia32', SCRIPT)).toEqual({ command: 'node.exe', args: [SCRIPT] })
  // The shim is found, but nothing that it could start.
  expect(onWindows('x64')).toBe('not-installed')
})

test('a program in the folders of installed tools is the second choice', () => {
  const search = (onPath: string | null, installed: string | null) =>
    resolveCodexWhy({
      platform: 'linux',
      arch: 'x64',
      exists: () => false,
      nodePath: () => null,
      findOnPath: () => onPath,
      toolCommand: () => installed,
    })
  expect(search('/usr/bin/codex', '/home/me/codex')).toEqual({ command: '/usr/bin/codex', args: [] })
  expect(search(null, '/home/me/codex')).toEqual({ command: '/home/me/codex', args: [] })
  expect(search(null, null)).toBe('not-installed')
})
