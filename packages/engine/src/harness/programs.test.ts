/*
 * Checks how `Programs` shares, stops and finds outside programs. Fake shell tools record their
 * calls, so the tests can tell what was really started and not only what was returned.
 */
import path from 'node:path'
import { expect, test, vi } from 'vitest'
import { OutsideTools, testWithTools } from '../../testing/outside-tools'
import { stillGrows } from '../../testing/still-grows'
import { Programs } from './programs'

testWithTools(
  'one install of a tool runs at a time, and a stop ends it together with what waits for it',
  async () => {
    // The loop has no end of its own, so only `stop` can settle the two installs. The growing file
    // shows that it is alive.
    const tools = new OutsideTools({ uv: 'while sleep 0.05; do echo . >> "$TOOLS/trace"; done' })
    const programs = new Programs()
    const install = () => programs.installOnce('uv', () => programs.install('uv', ['update']))
    const both = Promise.allSettled([install(), install()])
    const trace = path.join(tools.folder, 'trace')
    await vi.waitFor(() => stillGrows(trace))

    programs.stop()
    expect(await both).toMatchObject([
      { status: 'rejected', reason: { name: 'Stopped' } },
      { status: 'rejected', reason: { name: 'Stopped' } },
    ])
    // The rejected promises alone would not prove that the process is dead. A trace that no longer
    // grows does.
    expect(await stillGrows(trace)).toBe(false)
    expect(tools.calls).toEqual(['uv update'])
  },
)

testWithTools('a program is never taken from the folder in which it runs', async () => {
  const project = new OutsideTools({ graphify: 'echo mine now' })
  vi.stubEnv('PATH', ':') // An empty entry means the folder in which the program runs. Windows searches it in any case.
  const { code } = await new Programs().run('graphify', ['update'], { cwd: project.folder })
  expect([code, project.calls]).toEqual([null, []])
})

test('the name is free again after an install', async () => {
  const programs = new Programs()
  // `starts++` yields the old value, so two separate runs give 0 and 1. A result kept from the
  // first install would give 0 twice.
  let starts = 0
  const install = () => programs.installOnce('gh', async () => ({ code: starts++, stdout: '', stderr: '' }))
  expect([(await install()).code, (await install()).code]).toEqual([0, 1])
})
