import { expect, test } from 'vitest'
import { Stopped } from '../../core'
import { codexHomeOf, geminiHomeOf } from './agent-homes'
import { kinds } from './config-files'
import { geminiVersionGate } from './gemini-version-gate'
import { sandboxGate } from './sandbox-gate'

test.each([
  ['0.59.0', null],
  ['1.0.0-preview.2', null],
  ['0.58.9', 'Gemini CLI가 오래됐어요(0.58.9) — 0.59.0 이상이 필요해요'],
  ['nightly', 'Gemini CLI가 오래됐어요(알 수 없음) — 0.59.0 이상이 필요해요'],
  [undefined, 'Gemini CLI가 오래됐어요(알 수 없음) — 0.59.0 이상이 필요해요'],
])('judges a gemini program of version %s', (version, note) => {
  expect(geminiVersionGate({ version })).toEqual(note && { state: 'old', note })
})

test('lets Codex run on Windows only in a sandbox that is ready', async () => {
  const asks: string[] = []
  const answer = (status: unknown) => async (method: string) => {
    asks.push(method)
    if (status instanceof Error) throw status
    return { status }
  }
  expect(await sandboxGate(answer(new Error()), 'linux')).toBeNull()
  expect(asks).toEqual([])
  expect(await sandboxGate(answer('ready'), 'win32')).toBeNull()
  expect(asks).toEqual(['windowsSandbox/readiness'])
  expect((await sandboxGate(answer('notConfigured'), 'win32'))?.note).toContain('샌드박스를 켠 뒤')
  expect((await sandboxGate(answer(new Error()), 'win32'))?.note).toContain('상태를 확인하지 못했어요')
  await expect(sandboxGate(answer(new Stopped()), 'win32')).rejects.toThrow(Stopped)
})

test('tells whose configuration a file is', () => {
  const linux = { codexHome: '/c/', geminiHome: '/g/.gemini', env: {}, platform: 'linux' } as const
  const windows = { codexHome: 'C:\\Users\\Kim\\.codex', geminiHome: 'D:\\g', platform: 'win32' } as const
  const system = { Gemini_Cli_System_Settings_Path: 'E:\\Shared\\all.json' }
  const both = { codexHome: true, codex: true, gemini: true }

  expect(kinds('/c/config.toml', linux)).toEqual({ ...both, gemini: false })
  expect(kinds('/cc/config.toml', linux)).toEqual({ codexHome: false, codex: false, gemini: false })
  expect(kinds('/p/.codex/hooks.json', linux)).toEqual({
    codexHome: false,
    codex: true,
    gemini: false,
  })
  expect(kinds('/c/.gemini/config.toml', linux)).toEqual(both)
  expect(kinds('/p/x/gemini-extension.json', linux).gemini).toBe(true)
  expect(kinds('c:/users/kim/.codex/Config.toml', windows)).toEqual({ ...both, gemini: false })
  expect(kinds('e:/shared/ALL.json', { ...windows, env: system }).gemini).toBe(true)
  expect(kinds('/e/all.json', { ...linux, env: system }).gemini).toBe(false)
})

test('finds the homes of the agents by the rules of the platform', () => {
  expect(codexHomeOf({ Codex_Home: 'D:\\c' }, 'win32')).toBe('D:\\c')
  expect(codexHomeOf({ Codex_Home: '/c', CODEX_HOME: '' }, 'linux')).toMatch(/\/\.codex$/)
  expect(geminiHomeOf({ GEMINI_CLI_HOME: '/g' }, 'linux')).toBe('/g/.gemini')
})
