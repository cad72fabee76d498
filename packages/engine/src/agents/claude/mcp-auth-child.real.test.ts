/*
 * Runs startMcpAuthChild with the real agent program and a local model server, from the start
 * through a refused login to the end.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { claudeProgram } from '@pelmoria/stand-ins/claude-program'
import { startModelServer } from '@pelmoria/stand-ins/model'
import { expect, onTestFinished, test, vi } from 'vitest'
import { startMcpAuthChild } from './mcp-auth-child'

test('asks the real agent program to log in to a tool server', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'pelmoria-login-'))
  const model = await startModelServer({})
  // loginEnvironment reads process.env when the child is started, so these variables must be set
  // before that.
  for (const [name, value] of Object.entries(model.claudeEnv(folder))) vi.stubEnv(name, value)
  onTestFinished(async () => {
    vi.unstubAllEnvs()
    await model.close()
    await rm(folder, { recursive: true })
  })

  const child = startMcpAuthChild(
    { cwd: folder, accountDir: folder },
    { claudePath: claudeProgram(), claudeVersion: '2.1.358', emptyFolder: folder },
  )
  // Neither this request nor the login needs a message in the input channel.
  expect(await child.status()).toEqual([])
  await expect(child.authenticate('unknown')).rejects.toThrow('Server not found: unknown')
  // Waits until the program has ended, so the folder it works in is deleted only afterwards.
  await child.close()
})
