/*
 * Has an assistant's agent use the room tools against a test cloud, and checks both what the agent
 * is told and what the room then holds. Each test gets its own team, PC and agent from
 * `startAssistant`, and scripts a failure on the cloud just before the call that should meet it. A
 * post can end as posted, refused with a reason, or not yet confirmed.
 */
import { readFileSync } from 'node:fs'
import path from 'node:path'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { expect, onTestFinished, test, vi } from 'vitest'
import { ASKER, askerPc, MATE, roomTeam } from '../../../../test/support/room-team'

/** The assistant's agent, which has the tools for rooms. */
const startAssistant = async (settings?: Parameters<typeof roomTeam>[0]) => {
  const home = tempFolder()
  // Node finds the home folder through HOME on POSIX systems and USERPROFILE on Windows, so both
  // point to the temporary folder from which `saved` is built.
  for (const name of ['HOME', 'USERPROFILE']) vi.stubEnv(name, home)
  onTestFinished(() => void vi.unstubAllEnvs())
  const team = await roomTeam(settings)
  const pc = await askerPc(team)
  await pc.call('zun.send', { text: '방에 올려 줘' })
  const agent = await pc.agentAsked('방에 올려 줘')
  const use = (name: string, input?: Record<string, unknown>) => agent.use('pelmoria-rooms', name, input)
  // The spread comes last, so a case overrides the defaults; `{ files }` alone is a post with an
  // empty body.
  const post = (input: object) => use('room_post', { room: '빵집', body: '', ...input })
  return { ...team, ...agent, pc, use, post, saved: path.join(home, 'Downloads', 'pelmoria') }
}

test("an agent lists the rooms and posts in the person's name, within the limits that it is told", async () => {
  const { cloud, pc, options, tools, use, post, messages } = await startAssistant()
  expect(options.mcpServers).not.toHaveProperty('pelmoria-room-answer')
  expect((await (await tools('pelmoria-rooms')).listTools()).tools[1]?.inputSchema.properties).toMatchObject({
    body: { maxLength: 4000 },
    files: { minItems: 1, maxItems: 10 },
  })
  expect(JSON.parse(await use('room_list'))).toContainEqual(
    expect.objectContaining({ name: '빵집', repo: null, members: 2 }),
  )

  // Each refusal becomes part of a regular expression, so the dots in `1..10` match any character.
  // The mention is refused even with a full-width ＠ and mixed case.
  for (const [input, refusal] of [
    [{ body: ' ' }, 'body가 비어 있어요'],
    [{ body: 'x'.repeat(4001) }, '4000자까지'],
    [{ body: '＠Ai 해 줘' }, '@AI를 빼고'],
    [{ files: [] }, 'files: 1..10개의 경로 목록이어야 해요'],
    [{ files: ['a.txt'] }, 'a.txt: 이 PC의 절대 경로가 아니에요'],
    [{ body: 'x', room: '없는 방' }, "'없는 방'에 맞는 방이 없어요"],
  ] as const) {
    expect(await post(input)).toMatch(new RegExp(`^refused: .*${refusal}`))
  }
  expect(await post({ body: 'x'.repeat(4000) })).toBe("'빵집' 방에 올렸어요")
  // A list of exactly one message also shows that none of the refused posts reached the room.
  expect(messages()).toMatchObject([{ author: { userId: pc.userId } }])
  cloud.traffic.next('room_send', { status: 400, body: { message: 'not_member' } })
  expect(await post({ body: 'x' })).toBe('refused: not_member')
  // The message is stored but its answer is lost, so the agent hears that it is unconfirmed, not
  // that it was refused.
  cloud.traffic.next('room_send', { cut: 'after' })
  expect(await post({ body: '한 번만' })).toContain('아직 받았다고 답하지 않았어요')
  expect(messages().at(-1)?.body).toBe('한 번만')

  cloud.rooms.create('빵집', ASKER, MATE)
  expect(await post({ body: 'x' })).toContain('방이 2개라 고를 수 없어요')
  await pc.call('auth.signOut', {})
  expect(await use('room_list')).toContain('refused: pelmoria에 로그인돼 있지 않아요')
})

test('a posted file comes back from the room: the newest of its name, replacing nothing', async () => {
  const { cloud, use, post, write, messages, saved } = await startAssistant()
  const get = (name = '보고.pdf') => use('room_file_get', { room: '빵집', name })
  await post({ files: [write('보고.pdf', 'first')] })
  expect(await post({ files: [write('빈.txt', ''), write('보고.pdf', 'second')] })).toBe(
    "'빵집' 방에 올렸어요 · 파일 2개: 빈.txt, 보고.pdf",
  )
  expect(messages()[1]).toMatchObject({ body: '', files: [{ size: 0 }, { type: 'application/pdf' }] })

  // The decomposed spelling finds the same file and takes the plain name in the folder, so the
  // next download becomes `보고 (2).pdf`. Its 6 bytes are the word `second`.
  await get('보고.pdf'.normalize('NFD'))
  const second = path.join(saved, '보고 (2).pdf')
  expect(await get()).toBe(`저장했어요: ${second} (6 B)`)
  expect(readFileSync(second, 'utf8')).toBe('second')
  expect(await get('없음.pdf')).toContain('파일이 없어요')

  cloud.rooms.objects.clear()
  expect(await get()).toContain('만료됨')
})

test('a post with files that the store refuses, or never confirms, is not called posted', async () => {
  const { cloud, pc, post, write } = await startAssistant()
  const files = [write('a.txt', 'a')]
  cloud.rooms.nextWrite('refuse')
  expect(await post({ files })).toContain('refused: 서버가 이 메시지를 받지 않았어요')

  cloud.rooms.setStoreOffline(true)
  let answer = ''
  // Not awaited, because the reply comes only as the clock is advanced; until then `answer` is
  // empty and so falsy.
  void post({ files }).then((text) => {
    answer = text
  })
  expect(await pc.advanceClockUntil(() => answer)).toContain('아직 받았다고 답하지 않았어요')
})

test('with files switched off the agent is told so', async () => {
  const { post, write } = await startAssistant({ roomFiles: false })
  expect(await post({ files: [write('a.txt', 'a')] })).toContain('파일이 꺼져 있어요')
})
