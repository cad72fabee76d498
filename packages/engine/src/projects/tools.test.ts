/*
 * Checks how a call of `project_add` becomes a folder and a name for `add`, and how the result or
 * the error becomes the tool's answer. A fake `add` records its calls in `added`, which the tests
 * share, and fails for paths that end in 'gone'. The last test goes through a connected client.
 */
import path from 'node:path'
import { expect, test } from 'vitest'
import { connectTo } from '../../testing/tool-client'
import { projectsMcpFor, projectsToolHandlers } from './tools'

const added: [string, string | undefined][] = []
const add = async (dir: string, name?: string) => {
  added.push([dir, name])
  if (dir.endsWith('gone')) throw new Error('폴더를 찾을 수 없어요')
  return { name: name ?? path.basename(dir), dir }
}

const HOME = path.resolve('/home/me')

test.each([
  ['~', HOME],
  ['~/work/site ', path.join(HOME, 'work', 'site')],
  [path.join(HOME, 'work', '..', 'site'), path.join(HOME, 'site')],
])('the folder %s is registered as %s', async (dir, registered) => {
  expect(await projectsToolHandlers(add, HOME).project_add({ dir, name: ' ' })).not.toHaveProperty('isError')
  // Only the last entry belongs to this call. The blank name arrives as undefined.
  expect(added.at(-1)).toEqual([registered, undefined])
})

// The first three are refused for their form; '/gone' reaches `add`, whose error message becomes
// the answer.
test.each([
  ['site', '폴더는 절대 경로(또는 ~/…)로 적어 주세요'],
  ['~other/site', '폴더는 절대 경로(또는 ~/…)로 적어 주세요'],
  [' ', '폴더는 절대 경로(또는 ~/…)로 적어 주세요'],
  ['/gone', '폴더를 찾을 수 없어요'],
])('the folder "%s" is answered with the reason it is refused', async (dir, text) => {
  expect(await projectsToolHandlers(add, HOME).project_add({ dir })).toEqual({
    content: [{ type: 'text', text }],
    isError: true,
  })
})

test('an agent finds the tool, reads when to use it and gets the answer', async () => {
  const client = await connectTo(await projectsMcpFor(add))
  expect(client.getInstructions()).toContain("Only on the person's word")
  const answer = await client.callTool({ name: 'project_add', arguments: { dir: HOME, name: '집' } })
  expect(answer.content).toEqual([{ type: 'text', text: `'집' 프로젝트를 사이드바에 추가했어요 (${HOME})` }])
})
