/*
 * Lets the real Claude program add, remove and sign in to tool servers through the engine, and
 * checks which of them the assistant reaches. `run` builds an engine with its own folders and a
 * scripted model, and `reached` begins a new conversation and then reads its connections. The
 * first test begins anew for each look, while the second checks that a sign-in takes effect in the
 * conversation that is already running.
 */
import { mkdirSync, realpathSync } from 'node:fs'
import path from 'node:path'
import { claudeProgram } from '@pelmoria/stand-ins/claude-program'
import { startModelServer } from '@pelmoria/stand-ins/model'
import { expect, onTestFinished, test, vi } from 'vitest'
import { startSignInToolServer } from '../../../testing/sign-in-tool-server'
import { tempFolder } from '../../../testing/temp-db'
import { createEngine } from '../create-engine'
import type { EngineWorld } from '../engine-world'

/** Creates a repository for the program. Otherwise it would use the settings of a repository further up. */
const checkout = (): string => {
  // On macOS the temporary folder lies behind a symbolic link. The resolved path is the one that a
  // child process sees as its working folder.
  const folder = realpathSync(tempFolder())
  mkdirSync(path.join(folder, '.git'))
  return folder
}

/** An engine whose assistant runs on the real program and greets. */
const run = async (deps: Partial<EngineWorld> = {}) => {
  const root = checkout()
  const model = await startModelServer({ hello: ['Hello.'] })
  // Set in this process before the engine exists, so that the program it starts can inherit the
  // values.
  for (const [name, value] of Object.entries(model.claudeEnv(root))) vi.stubEnv(name, value)
  const { call, stop } = createEngine({
    dataDir: path.join(root, 'data'),
    pcId: 'pc',
    deps: { zunDir: path.join(root, 'assistant'), claudePath: claudeProgram(), ...deps },
  })
  // The engine stops first, while the environment and the model server are still in place for a
  // program that is ending.
  onTestFinished(async () => {
    await stop()
    vi.unstubAllEnvs()
    await model.close()
  })
  /** The servers that the assistant reaches after a new start. */
  const reached = async () => {
    await call('zun.new', {})
    await call('zun.send', { text: 'hello' })
    // The connections are read after the turn has ended. The long limit leaves time for the real
    // program to start.
    await vi.waitFor(async () => expect((await call('zun.history', {})).phase).toBe('idle'), 50_000)
    return (await call('zun.connections', {})).servers
  }
  return { call, reached, model }
}

test('the person adds tool servers to the real Claude program, and their agents get them when they say so', async () => {
  const { call, reached, model } = await run()
  const { project } = await call('project.add', { dir: checkout() })
  // The model server also acts as the tool server, under `/mcp`.
  const server = { url: `${model.url}/mcp`, transport: 'http' }

  await call('mcp.add', { ...server, name: 'mine', scope: 'user' })
  // A server with the scope `local` belongs to one project and needs its id; one with the scope
  // `user` comes back with `null`.
  const added = await call('mcp.add', { ...server, name: 'here', scope: 'local', projectId: project.id })
  expect(added).toEqual({
    servers: [
      { name: 'mine', scope: 'user', ...server, projectId: null },
      { name: 'here', scope: 'local', ...server, projectId: project.id },
    ],
    account: null,
  })
  // The name is already taken in this scope. The program refuses it, and the engine passes the
  // refusal on behind its own words.
  await expect(call('mcp.add', { ...server, name: 'mine', scope: 'user' })).rejects.toThrow(
    'Claude Code가 거절했어요 · ',
  )

  // `pelmoria-ui` is kept in the result to show that the assistant did reach servers; an empty
  // list would not prove that `mine` was held back.
  const names = async () =>
    (await reached())?.map(({ name }) => name).filter((name) => ['mine', 'pelmoria-ui'].includes(name))
  expect(await names()).toEqual(['pelmoria-ui'])
  // Adding a server is not enough: the assistant gets it after this switch is on and a new
  // conversation has begun.
  await call('project.setConnectors', { id: 'zun', claudeAi: true })
  expect(await names()).toEqual(['mine', 'pelmoria-ui'])

  expect((await call('mcp.remove', { name: 'mine', scope: 'user' })).servers).toMatchObject([
    { name: 'here' },
  ])
})

test('the person signs in to a server that asks for it, and the assistant reaches it at once', async () => {
  const url = await startSignInToolServer()
  // Fetching the page takes the place of the person's browser.
  const { call, reached } = await run({ openUrl: (page) => fetch(page) })
  await call('project.setConnectors', { id: 'zun', claudeAi: true })
  await call('mcp.add', { url, transport: 'http', name: 'notes', scope: 'user' })
  // The conversation has to run before the sign-in, or there would be no waiting server to
  // connect.
  await reached()
  const servers = async () => (await call('zun.connections', {})).servers
  // The program does not wait for the server before it answers.
  await expect.poll(servers).toContainEqual({ name: 'notes', status: 'needs-auth', tools: [] })

  await call('mcp.login', { name: 'notes' })
  // `servers` only reads the connections, so the new status and the tool belong to the same
  // conversation as before.
  expect(await servers()).toContainEqual({ name: 'notes', status: 'connected', tools: ['show_ui'] })
})
