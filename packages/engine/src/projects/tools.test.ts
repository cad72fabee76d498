import path from 'node:path'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { InMemoryTransport } from '@modelcontextprotocol/sdk/inMemory.js'
import { expect, test } from 'vitest'
import { projectsMcpFor, projectsToolHandlers } from './tools'

const added: [string, string | undefined][] = []
const add = (dir: string, name?: string) => {
  added.push([dir, name])
  if (dir.endsWith('gone')) throw new Error('폴더를 찾을 수 없어요')
  return { name: name ?? path.basename(dir), dir }
}

const HOME = path.resolve('/home/me')

test.each([
  ['~', HOME],
  ['~/work/site ', path.join(HOME, 'work', 'site')],
  [path.join(HOME, 'work', '..', 'site'), path.join(HOME, 'site')],
])('the folder %s is registered as %s', (dir, registered) => {
  expect(projectsToolHandlers(add, HOME).project_add({ dir, name: ' ' })).not.toHaveProperty('isError')
  expect(added.at(-1)).toEqual([registered, undefined])
})

test.each([
  ['site', '폴더는 절대 경로(또는 ~/…)로 적어 주세요'],
  ['~other/site', '폴더는 절대 경로(또는 ~/…)로 적어 주세요'],
  [' ', '폴더는 절대 경로(또는 ~/…)로 적어 주세요'],
  ['/gone', '폴더를 찾을 수 없어요'],
])('the folder "%s" is answered with the reason it is refused', (dir, text) => {
  expect(projectsToolHandlers(add, HOME).project_add({ dir })).toEqual({
    content: [{ type: 'text', text }],
    isError: true,
  })
})

test('an agent finds the tool, reads when to use it and gets the answer', async () => {
  const { instance } = await projectsMcpFor(add)
  const [here, there] = InMemoryTransport.createLinkedPair()
  const client = new Client({ name: 'test', version: '1' })
  await Promise.all([instance.connect(there), client.connect(here)])
  expect(client.getInstructions()).toContain("Only on the person's word")
  const answer = await client.callTool({ name: 'project_add', arguments: { dir: HOME, name: '집' } })
  expect(answer.content).toEqual([{ type: 'text', text: `'집' 프로젝트를 사이드바에 추가했어요 (${HOME})` }])
  await client.close()
})
