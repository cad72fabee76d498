/*
 * Checks on fake file lists of a Windows PC which program is launched, so no real program is
 * needed.
 */
import { expect, test } from 'vitest'
import { resolveGeminiWhy } from './gemini-launch'

const search = (...files: string[]) => ({
  platform: 'win32' as const,
  exists: (path: string) => files.includes(path),
  nodePath: () => 'node.exe',
  // The first match wins. The script's path contains `\gemini.` too, so a list must name the shim
  // before it.
  findOnPath: (name: string) => files.find((file) => file.includes(`\\${name}.`)) ?? null,
})

test('runs the script behind a shim, and agy only where it is allowed', () => {
  const shim = 'C:\\npm\\gemini.cmd'
  const script = 'C:\\npm\\node_modules\\@google\\gemini-cli\\bundle\\gemini.js'
  const gemini = { command: 'node.exe', args: [script], kind: 'gemini' }
  const both = search(shim, script, 'C:\\agy.exe')
  expect(resolveGeminiWhy(both, { allowAgy: false })).toEqual(gemini)
  expect(resolveGeminiWhy(both, { allowAgy: true })).toEqual({
    command: 'C:\\agy.exe',
    args: [],
    kind: 'agy',
  })
  expect(resolveGeminiWhy(search(shim, script), { allowAgy: true })).toEqual(gemini)
  // The shim is found, but the script it should lead to does not exist, so there is nothing to
  // run.
  expect(resolveGeminiWhy(search(shim), { allowAgy: true })).toBe('not-installed')
  expect(resolveGeminiWhy(search(), { allowAgy: false })).toBe('not-installed')
})
