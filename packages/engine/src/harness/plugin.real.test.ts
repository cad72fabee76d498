// The plug-in of this repository, judged by the real Claude program.
import { realpathSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { claudeProgram } from '@pelmoria/stand-ins/claude-program'
import { startModelServer } from '@pelmoria/stand-ins/model'
import { expect, onTestFinished, test, vi } from 'vitest'
import { tempFolder } from '../../testing/temp-db'
import { testHarness } from '../../testing/test-harness'
import { childOptions } from '../agents/claude/child-options'

const harnessDir = fileURLToPath(new URL('../../../../plugins/pelmoria', import.meta.url))

/** A harness whose Claude program keeps its files in a folder of the test. */
const open = async () => {
  // The link-free path is taken because the temporary folder can lie behind a symbolic link, as on
  // macOS, and a program that resolves its folder would then name another path.
  const home = realpathSync(tempFolder())
  const model = await startModelServer(() => 'Hello.')
  // `Programs.run` copies `process.env` at each start, so the variables must be set before the
  // first program starts. They reach the programs in both tests this way.
  for (const [name, value] of Object.entries(model.claudeEnv(home))) vi.stubEnv(name, value)
  onTestFinished(() => {
    vi.unstubAllEnvs()
    return model.close()
  })
  return { home, ...testHarness({ harnessDir }) }
}

test('an agent loads the plug-in', async () => {
  const { home, harness } = await open()
  const { query } = await import('@anthropic-ai/claude-agent-sdk')
  const options = childOptions(
    {
      cwd: home,
      accountDir: join(home, '.claude'),
      canUseTool: async () => ({ behavior: 'allow' }),
      refuseTool: () => null,
      askTool: () => false,
      runsUnasked: () => true,
      unaskedTurn: () => true,
      ...harness.childOptions([]),
    },
    { path: claudeProgram() },
  )
  const messages = []
  // The stream is read to its end, so the program has finished its turn before the check, and the
  // message with the subtype "init" is among those collected.
  for await (const message of query({ prompt: 'Hello', options })) messages.push(message)
  expect(messages).toContainEqual(
    expect.objectContaining({
      subtype: 'init',
      plugins: expect.arrayContaining([expect.objectContaining({ name: 'pelmoria', path: harnessDir })]),
    }),
  )
})

test('the program in the terminal installs it from the marketplace, and reads it from this folder', async () => {
  const { terminal } = (await open()).harness
  // A missing plug-in folder would also give "absent". The successful install on the next line
  // rules that out for the marketplace.
  expect(await terminal.refreshTerminal(claudeProgram)).toBe('absent')
  expect(await terminal.installTerminal(claudeProgram)).toMatchObject({ ok: true })
  // "current" requires that the listed folder and `harnessDir` resolve to the same real path. A
  // plug-in read from a copy elsewhere would not pass.
  expect(await terminal.refreshTerminal(claudeProgram)).toBe('current')
})
