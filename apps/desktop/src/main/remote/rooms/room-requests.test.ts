/*
 * Follows requests to the AI from the room's message to the posted answer, and through failures on
 * the way. `startRequest` posts a first request and waits until the agent has it; the tests then
 * play the agent, disturb the connection or the store, or remove the request. The room must see
 * one outcome for a request, files only as they were approved, and nothing more once the request
 * is gone. Tests of a restart quit the PC and open its data folder again.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { ROOM_LINES } from '@pelmoria/stand-ins/cloud'
import { expect, test } from 'vitest'
import { ASKER, askerPc, MATE, roomTeam, until } from '../../../../test/support/room-team'
import { holdAnswer } from '../../../../test/support/test-cloud'

const ATTACH = ['pelmoria-room-answer', 'room_attach'] as const

const startRequest = async (settings?: Parameters<typeof roomTeam>[0]) => {
  const team = await roomTeam(settings)
  const pc = await askerPc(team)
  team.say(ASKER, '@AI 첫째')
  // An unknown key reads as an empty text, so a comparison fails instead of throwing.
  const readStoredFile = (key = '') => Buffer.concat(team.cloud.rooms.objects.get(key) ?? []).toString()
  // The message with the files is of the kind 'text', like those that people write, so its opening
  // words identify it.
  const findFilesMessage = () => team.messages('text').find(({ body }) => body.startsWith('AI가 만든 파일'))
  return { ...team, pc, readStoredFile, findFilesMessage, ...(await pc.agentAsked('첫째')) }
}

// An empty answer counts as a failure even if the turn ended well. The partial text of a failed
// turn is not shown to the room.
test.each([
  { liveRooms: true, text: '답이에요', ok: true, seen: { kind: 'ai', body: '답이에요' } },
  { liveRooms: false, text: '답이에요', ok: true, seen: { kind: 'ai', body: '답이에요' } },
  { liveRooms: true, text: '', ok: true, seen: { kind: 'system', body: ROOM_LINES.failed } },
  { liveRooms: true, text: '반쯤', ok: false, seen: { kind: 'system', body: ROOM_LINES.failed } },
])('the room sees how a request ended: %o', async ({ liveRooms, text, ok, seen }) => {
  const team = await roomTeam({ liveRooms })
  const { say, messages } = team
  const pc = await askerPc(team)
  say(ASKER, '@AI 첫째')
  ;(await pc.agentAsked('첫째')).agent.answer(text, { ok })
  expect(await until(() => messages()[1])).toMatchObject({ ...seen, replyTo: messages()[0]?.id })
})

test('a second request waits for the first, and a stopped one is told as such', async () => {
  const { pc, room, say, messages, agent } = await startRequest()
  say(ASKER, '@AI 둘째')
  // The second request has to be waiting before the interrupt, or the test would not show that the
  // queue goes on after it.
  await until(() => pc.events.some((event) => event.type === 'phase' && event.held === 1))
  await pc.call('session.interrupt', { key: `room:${room}` })
  // The stopped turn still has to end. Its empty answer is reported as interrupted here, not as
  // failed.
  agent.answer('')
  ;(await pc.agentAsked('둘째')).agent.answer('둘째 답')
  // Two requests and two outcomes make four messages. The order of the outcomes is left open.
  await until(() => messages().length === 4)
  expect(messages().map(({ body }) => body)).toEqual(
    expect.arrayContaining([ROOM_LINES.interrupted, '둘째 답']),
  )
})

test.each(['before', 'after'] as const)(
  'an answer whose line is cut %s it arrives stands once, with its file under it',
  async (cut) => {
    const { cloud, pc, agent, write, use, messages, findFilesMessage, readStoredFile } = await startRequest()
    write('메뉴.md', 'old')
    await use(...ATTACH, { files: ['메뉴.md'] })
    // The file changes between two attachments of the same path. The second replaces the first, so
    // the count stays at 1 and the newer contents are uploaded.
    write('메뉴.md', '딸기 크루아상')
    expect(await use(...ATTACH, { files: ['메뉴.md'] })).toContain('(이 요청의 첨부 1개)')
    // With 'before' the server has no answer yet; with 'after' it has one and the PC does not
    // know. Both lead to another attempt, which must not post a second message.
    cloud.traffic.next('ai_answer', { cut })
    agent.answer('만들었어요')
    const { files, replyTo } = await pc.advanceClockUntil(findFilesMessage)
    expect(messages('ai')).toMatchObject([{ id: replyTo, body: '만들었어요' }])
    expect(files?.map(({ name, key }) => [name, readStoredFile(key)])).toEqual([['메뉴.md', '딸기 크루아상']])
  },
)

test('an answer that the server will never take ends as failed in the room', async () => {
  const { cloud, agent, messages } = await startRequest()
  // This status is final: the answer is sent once, and the room is told of the failure instead.
  cloud.traffic.next('ai_answer', { status: 413 })
  agent.answer('너무 긴 답')
  expect(await until(() => messages()[1])).toMatchObject({ kind: 'system', body: ROOM_LINES.failed })
  expect(cloud.traffic.received('ai_answer')).toHaveLength(1)
})

test.each(['lose-answer', 'refuse'] as const)(
  'a files message stands once when the store does: %s',
  async (fault) => {
    const { cloud, pc, agent, write, use, messages } = await startRequest()
    await use(...ATTACH, { files: [write('a.txt', 'a')] })
    cloud.rooms.nextWrite(fault)
    agent.answer('여기요')
    // Waits for a second round of uploads, since a single files message after the first round
    // would prove nothing. The three messages are the request, the answer and the files.
    await pc.advanceClockUntil(
      () => cloud.traffic.received('files/upload').length >= 2 && messages().length >= 3,
    )
    expect(messages().filter(({ files }) => files)).toHaveLength(1)
  },
)

test('a file that changed after its approval stays back and is named, whatever its name says', async () => {
  const { agent, write, use, findFilesMessage } = await startRequest()
  // One name begins like a request to the AI. It must appear in the room's message unchanged.
  await use(...ATTACH, { files: [write('@ai 요약.pdf', 'approved'), write('표.csv', '1,2')] })
  // The contents no longer match what was approved, so this file is held back while the other one
  // goes up.
  write('@ai 요약.pdf', 'replaced')
  agent.answer('여기요')
  expect(await until(findFilesMessage)).toMatchObject({
    body: 'AI가 만든 파일\n승인 뒤 바뀌어 올리지 않았어요: @ai 요약.pdf',
    files: [{ name: '표.csv' }],
  })
})

test('an upload holds no request up, and a file that changes during it does not go', async () => {
  const { cloud, pc, say, agent, write, use, findFilesMessage, messages } = await startRequest()
  await use(...ATTACH, { files: [write('a.txt', 'approved')] })
  // The held answer keeps the upload under way while the second request runs to its end.
  const slots = holdAnswer(cloud, 'files/upload')
  agent.answer('여기요')
  await slots.requestArrived()
  say(ASKER, '@AI 둘째')
  ;(await pc.agentAsked('둘째')).agent.answer('둘째 답')
  await until(() => messages('ai').length === 2)
  // The file changes after the upload was asked for and before its bytes are sent, so the
  // comparison with the approved contents has to come that late.
  write('a.txt', 'replaced')
  slots.release()
  expect((await until(findFilesMessage)).body).toContain('올리지 않았어요: a.txt')
  expect(cloud.rooms.objects.size).toBe(0)
})

test('files are given up after five tries, and the room is told', async () => {
  const { cloud, pc, agent, write, use, messages } = await startRequest()
  await use(...ATTACH, { files: [write('a.txt', 'a')] })
  // Exactly five failures are prepared. A sixth attempt would succeed and show in the counts
  // below.
  for (let n = 0; n < 5; n++) cloud.traffic.next('files/upload', { status: 500 })
  agent.answer('여기요')
  const count = (path: string) => cloud.traffic.received(path).length
  await pc.advanceClockUntil(() => count('files/upload') === 5)
  const claims = count('ai_claim')
  // Lets more than five further claims go by, which gives a sixth attempt time to happen.
  await pc.advanceClockUntil(() => count('ai_claim') > claims + 5)
  expect(count('files/upload')).toBe(5)
  expect(messages('text').at(-1)).toMatchObject({
    body: 'AI가 만든 파일을 올리지 못했어요: a.txt',
    replyTo: messages('ai')[0]?.id,
  })
})

test('files outlast minutes without a network', async () => {
  const { cloud, pc, agent, write, use, findFilesMessage } = await startRequest()
  await use(...ATTACH, { files: [write('a.txt', 'a')] })
  cloud.traffic.next('files/upload', { cut: 'before' })
  agent.answer('여기요')
  await until(() => cloud.traffic.received('files/upload').length)
  cloud.traffic.offline = true
  let checks = 0
  // The condition counts its own checks, so the clock moves on a hundred times while offline.
  // Attempts without a network must not use up the five tries, or the file would be given up.
  await pc.advanceClockUntil(() => checks++ > 100)
  cloud.traffic.offline = false
  expect((await pc.advanceClockUntil(findFilesMessage)).files).toMatchObject([{ name: 'a.txt' }])
})

test('one refused file refuses the whole attachment, and an answer takes ten at most', async () => {
  const { agent, write, use, messages } = await startRequest()
  const attach = (...files: string[]) => use(...ATTACH, { files })
  const files = Array.from({ length: 11 }, (_, n) => write(`${n}.txt`, 'x'))
  expect(await attach(...files)).toBe('refused: files는 1..10개의 경로 목록이어야 해요')
  expect(await attach('10.txt', '../x.txt')).toBe('refused: ../x.txt: 경로에 ..가 있어요')
  // The refused call has left nothing behind: with `10.txt` attached, these nine files would make
  // ten.
  expect(await attach(...files.slice(0, 9))).toContain('첨부 9개')
  // Nine files and two more make eleven, so neither of the two is taken.
  expect(await attach(...files.slice(9))).toBe('refused: 첨부하지 못했어요: 한 답에 10개까지예요(이미 9개)')
  agent.answer('끝')
  await until(() => messages('ai')[0])
  // The answer has ended the turn, and the tool takes files only during one.
  expect(await attach('1.txt')).toBe('refused: 첨부하지 못했어요: 방 요청의 턴이 아니에요')
})

test('a request that cannot start fails in the room, and the next one runs', async () => {
  const team = await roomTeam()
  const { room, other, say, messages } = team
  const pc = await askerPc(team)
  mkdirSync(path.join(pc.dataDir, 'assistant/rooms'))
  writeFileSync(path.join(pc.dataDir, 'assistant/rooms', room), 'a file where the folder belongs')
  say(ASKER, '@AI 첫째')
  say(ASKER, '@AI 둘째', other)
  // The second request is in another room, so the broken folder of the first must not stop it.
  await pc.agentAsked('둘째')
  expect((await until(() => messages('system')[0])).body).toBe(ROOM_LINES.failed)
})

test('a request that comes during a round does not wait for the next half minute', async () => {
  const { cloud, pc, other, say } = await startRequest()
  // The third request arrives while this claim is still unanswered. Its signal is awaited before
  // the release, so the PC must remember it and claim again at once. The clock is not advanced in
  // this test.
  const claim = holdAnswer(cloud, 'ai_claim')
  say(ASKER, '@AI 둘째')
  await claim.requestArrived()
  const signalled = new Promise((resolve) =>
    pc.host.rooms.onChange(({ table, roomId }) => table === 'ai_requests' && roomId === other && resolve(0)),
  )
  say(ASKER, '@AI 셋째', other)
  await signalled
  claim.release()
  await pc.agentAsked('셋째')
})

test('a restart runs a request again, closes its old card, and posts one answer', async () => {
  const { pc, options, prompt, messages, ...team } = await startRequest()
  // Left open on purpose: the card is still undecided when the PC quits, and the next start has to
  // close it.
  void options.canUseTool('Bash', { command: 'make' })
  await until(() => messages('approval')[0])
  await until(() => pc.logged('room.approval.mirrored'))
  await pc.quit()

  const again = await askerPc(team, { dataDir: pc.dataDir })
  // The conversation first continues by itself. That answer does not go to the room.
  ;(await again.agentAsked('')).agent.answer('이어서 했어요')
  // Matching the complete first prompt shows that the request itself runs again, apart from the
  // continued conversation.
  const request = await again.agentAsked(prompt)
  request.agent.answer('답이에요')
  await until(() => messages('ai')[0] && messages('approval')[0]?.approval?.status === 'interrupted')
  expect(messages('ai').map(({ body }) => body)).toEqual(['답이에요'])
})

test.each(['kill', 'quit'])(
  'after a %s no card stays of an agent that worked on after its answer',
  async (end) => {
    const { pc, room, options, agent, messages, ...team } = await startRequest()
    const call = new AbortController()
    // like the real agent programs, which end after the rooms have stopped
    if (end === 'quit') void agent.exited.then(() => call.abort())
    void options.canUseTool('Bash', { command: 'make' }, call.signal)
    await until(() => pc.logged('room.approval.mirrored'))
    agent.answer('답이에요')
    await until(() => messages('ai')[0])
    // The agent has answered but works on, so this card exists on the PC alone.
    void options.canUseTool('Bash', { command: 'make install' }) // the room gets no copy of this approval
    const cards = async ({ call }: typeof pc) =>
      (await call('session.history', { key: `room:${room}` })).approvals.length
    // Both cards must be known before the PC ends, the one with a copy in the room and the one
    // without.
    await until(async () => (await cards(pc)) === 2)
    await pc.quit()

    // The restarted PC must list neither card, although only one of them has a copy to close.
    expect(await cards(await askerPc(team, { dataDir: pc.dataDir }))).toBe(0)
    await until(() => messages('approval')[0]?.approval?.status === 'interrupted')
  },
)

type Team = Awaited<ReturnType<typeof startRequest>>

/** Deletes a message as another device does. No event tells the PC about it. */
const deleteElsewhere = ({ cloud, room, messages }: Team, text: string): void => {
  const id = messages('text').find(({ body }) => body.includes(text))?.id
  // A commit with null data removes the document directly in the store, without a room call.
  cloud.rooms.documents.commit([{ path: `rooms/${room}/messages/${id}`, data: null }])
}

/** Waits until the PC has looked for the requests' messages, and has claimed again. */
const nextRound = async ({ cloud, pc }: Team): Promise<void> => {
  const claims = () => cloud.traffic.received('ai_claim').length
  // Only a claim that comes after this count proves that a new round has taken place.
  const before = claims()
  await pc.advanceClockUntil(() => claims() > before)
}

test.each<[string, (team: Team) => unknown]>([
  [
    'its message is deleted',
    ({ pc, room, messages }) =>
      pc.call('rooms.live.delete', { roomId: room, messageId: messages('text')[0]?.id ?? '' }),
  ],
  ['its message is deleted elsewhere', (team) => deleteElsewhere(team, '첫째')],
  ['the person leaves', ({ pc, room }) => pc.call('rooms.call', { fn: 'room_leave', args: { room } })],
  [
    'the person is taken out',
    ({ cloud, room, pc }) => cloud.rooms.call(MATE, 'room_remove_member', { room, who: pc.userId }),
  ],
  ['the room is deleted', ({ cloud, room }) => cloud.rooms.rows.delete(room)],
])('a request ends for good when %s', async (_, remove) => {
  const team = await startRequest()
  const { pc, agent, options, write, use, messages, say, other } = team
  await use(...ATTACH, { files: [write('a.txt', 'a')] })
  const verdict = options.canUseTool('Bash', { command: 'make' })
  // The copy has to exist before the removal, so that the request goes while an approval is open
  // in both places.
  await until(() => pc.logged('room.approval.mirrored'))
  await remove(team)
  // The interrupt shows that the PC has noticed. The clock is advanced because a deletion
  // elsewhere is found only when the PC looks for the message.
  await pc.advanceClockUntil(() => agent.interrupts)
  // The open approval ends as a refusal, so the agent cannot run the command after its request is
  // gone.
  expect(await verdict).toMatchObject({ behavior: 'deny' })
  agent.answer('늦은 답')
  await pc.quit()

  const again = await askerPc(team, { dataDir: pc.dataDir })
  say(ASKER, '@AI 다음', other)
  await again.agentAsked('다음')
  // The new request proves that the restarted PC works. A single child then means that the old
  // request was not taken up again.
  expect(again.children).toHaveLength(1)
  expect(messages().filter(({ kind }) => kind !== 'approval' && kind !== 'text')).toEqual([])
  expect(messages().filter(({ files }) => files)).toEqual([])
})

test('a deleted request that still waits never starts, and the one before it is answered', async () => {
  const team = await startRequest()
  const { pc, room, agent, say, messages } = team
  say(ASKER, '@AI 둘째')
  // Gives the latest number of waiting requests in this room's session, leaving out the phases of
  // other sessions.
  const held = () =>
    pc.events
      .flatMap((event) => (event.type === 'phase' && event.sessionKey === `room:${room}` ? event.held : []))
      .at(-1)
  await until(() => held() === 1)
  // Lets a round pass with the message still in place, so that its absence afterwards is a change.
  await nextRound(team)
  deleteElsewhere(team, '둘째')
  await pc.advanceClockUntil(() => held() === 0)
  agent.answer('첫째 답')
  await until(() => messages('ai')[0])
  // One prompt in total: the second request left the queue without reaching the agent.
  expect(agent.sent).toHaveLength(1)
})

// The rows differ in how far the request has come when it is deleted. In the first, the answer is
// not posted yet and must not appear. In the second it already stands, and only the files must
// stay away.
test.each([
  { during: 'a lost connection', call: 'ai_answer', posted: [] },
  { during: 'an upload', call: 'files/upload', posted: ['답'] },
])('nothing more is posted for a request that is deleted during $during', async ({ call, posted }) => {
  const team = await startRequest()
  const { cloud, pc, agent, write, use, messages } = team
  await use(...ATTACH, { files: [write('a.txt', 'a')] })
  const upload = holdAnswer(cloud, 'files/upload')
  cloud.traffic.next('ai_answer', { cut: 'before' })
  agent.answer('답')
  await pc.advanceClockUntil(() => cloud.traffic.received(call).length)
  deleteElsewhere(team, '첫째')
  upload.release()
  // There is no event to wait for when nothing should happen, so three rounds pass in which a late
  // message would show.
  for (let round = 0; round < 3; round++) await nextRound(team)
  expect(messages().map(({ body }) => body)).toEqual(posted)
})

test('a request that was deleted while the application was closed is not taken up again', async () => {
  const team = await startRequest()
  await nextRound(team)
  await team.pc.quit()
  deleteElsewhere(team, '첫째')
  const pc = await askerPc(team, { dataDir: team.pc.dataDir })
  // The conversation continues by itself after the start. The PC then finds the message gone and
  // interrupts this turn.
  const { agent } = await pc.agentAsked('')
  await until(() => agent.interrupts)
  agent.answer('이어서 했어요')
  team.say(ASKER, '@AI 다음', team.other)
  await pc.agentAsked('다음')
  // Only the continuation was sent to this agent; the deleted request did not follow it.
  expect(agent.sent).toHaveLength(1)
  expect(team.messages()).toEqual([])
})

test("a project room works in the repository's folder", async () => {
  const team = await roomTeam({ githubOrgs: { [ASKER]: ['shop'] } })
  const { cloud, say } = team
  // The remote is written "Shop/Site" and the room's repository "shop/site". The two must match in
  // spite of the capitals.
  const remote = async () => ({ repo: 'Shop/Site', branch: 'main' })
  const pc = await askerPc(team, { gh: { token: async () => 'token', remote } })
  await until(() => pc.events.some((event) => event.type === 'rooms.changed' && event.what === 'rooms'))
  const dir = path.join(pc.dataDir, 'site')
  mkdirSync(dir)
  await pc.call('project.add', { dir })
  const { id } = cloud.rooms.call(ASKER, 'project_room', { repo: 'shop/site' })
  say(ASKER, '@AI 첫째', id)
  await pc.advanceClockUntil(() => pc.children[0])
  const { options, prompt } = await pc.agentAsked('첫째')
  // The agent runs in the project's own folder, and its prompt names the same path.
  expect(options.cwd).toBe(dir)
  expect(prompt).toContain(`지금 폴더(${dir})`)
})
