/*
 * Calls `mcp.add` and `mcp.login` directly, with mocks for the Claude program, the login and the
 * events. The config file holds a server of the same name for one project and for all projects, so
 * the folder passed to the login shows which of them was meant.
 */
import { writeFileSync } from 'node:fs'
import path from 'node:path'
import type { Project } from '@pelmoria/contract'
import { expect, test, vi } from 'vitest'
import { tempFolder } from '../../testing/temp-db'
import { toolServerMethods } from './methods'

const NOTES = { name: 'notes', url: 'https://example.com/mcp', transport: 'http', scope: 'user' }

/** One project, and a server "notes" both there and for all projects. */
const setUp = () => {
  const site = { id: 'site', dir: tempFolder() } as Project
  const configFile = path.join(tempFolder(), 'claude.json')
  const mcpServers = { notes: { type: 'http', url: 'https://example.com/mcp' } }
  writeFileSync(configFile, JSON.stringify({ mcpServers, projects: { [site.dir]: { mcpServers } } }))
  // The cast widens the type of `code`, so that a test can return null for a run that did not
  // finish.
  const runClaude = vi.fn(async () => ({ code: 0 as number | null, stdout: '', stderr: '' }))
  const login = vi.fn(async () => {})
  const emit = vi.fn()
  const methods = toolServerMethods({
    configFile,
    projects: { list: () => [site], get: (id) => (id === site.id ? site : undefined) },
    accounts: { view: () => null },
    assistant: {
      cwd: '/assistant',
      accountId: 'second',
      accountDir: '/accounts/second',
      liveConnections: async () => null,
      reconnectMcp: async () => {},
    },
    runClaude,
    login: { login },
    emit,
    log: () => {},
  })
  return { methods, runClaude, login, emit, site }
}

// The reason comes from stdout, trimmed, when stderr is empty. Otherwise stderr wins, cut from 400
// characters to 300.
test.each([
  ['did not finish in time', { code: null, stdout: ' half an answer ', stderr: '' }, 'half an answer'],
  ['refused', { code: 1, stdout: 'no', stderr: `${'x'.repeat(400)}\n` }, 'x'.repeat(300)],
])(
  'a server counts as added only when the Claude program says so, not when it %s',
  async (_what, run, why) => {
    const { methods, runClaude, emit } = setUp()
    runClaude.mockResolvedValue(run)
    // An Error object makes `toThrow` compare the whole message, where a string would accept a
    // longer reason that merely contains it.
    await expect(methods['mcp.add'](NOTES)).rejects.toThrow(new Error(`Claude Code가 거절했어요 · ${why}`))
    expect(emit).not.toHaveBeenCalled()
  },
)

// An unknown scope, an unknown project and a name that a command line could take for an option are
// refused before a program starts.
test.each([
  [{ ...NOTES, scope: 'global' }, '범위는 모든 프로젝트나 이 프로젝트만 골라요'],
  [{ ...NOTES, scope: 'local', projectId: 'none' }, 'project_not_found'],
  [{ ...NOTES, name: '-notes' }, '이름은 영문'],
])('%j does not reach the Claude program', async (server, why) => {
  const { methods, runClaude } = setUp()
  await expect(methods['mcp.add'](server)).rejects.toThrow(why)
  expect(runClaude).not.toHaveBeenCalled()
})

test.each([
  ['of the project that is named', 'site'],
  ['for all projects', undefined],
])('signs in to the server %s, with the login of the assistant', async (_what, projectId) => {
  const { methods, login, emit, site } = setUp()
  await methods['mcp.login']({ name: 'notes', projectId })
  // The folder selects the server: the project's own folder, or that of the assistant when no
  // project is named. The account folder is the assistant's in both cases.
  const folder = projectId ? site.dir : '/assistant'
  expect(login).toHaveBeenCalledWith(expect.anything(), folder, '/accounts/second')
  expect(emit).toHaveBeenCalledWith({ type: 'zun.connections' })
})
