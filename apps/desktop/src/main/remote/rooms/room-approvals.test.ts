/*
 * Tests how an approval is settled that can be decided on the asker's PC and in the room.
 * `openApproval` brings an agent to the point where it waits for a verdict; most tests then
 * decide, cancel or cut the connection at a chosen moment. Once the room has its copy, allowing
 * needs the server, while refusing works without it. The verdict that the agent gets and the
 * status in the room are checked as two separate results.
 */
import { expect, test, vi } from 'vitest'
import { ASKER, askerPc, MATE, roomTeam, until } from '../../../../test/support/room-team'
import { holdAnswer } from '../../../../test/support/test-cloud'

const ORIGINAL = { command: 'rm -rf build' }
const EDITED = { command: 'ls build' }

/**
 * A request whose agent asks to run a command. With `slowly`, the room's copy of the approval is confirmed only after
 * `release`.
 */
const openApproval = async (slowly = false) => {
  const team = await roomTeam()
  const { cloud, room, say, messages } = team
  const pc = await askerPc(team)
  say(ASKER, '@AI 치워 줘')
  const { options } = await pc.agentAsked('치워 줘')
  // The hold has to be in place before the agent asks, or the answer could slip past it.
  const open = holdAnswer(cloud, 'room_approval_open')
  const stopper = new AbortController()
  const verdict = options.canUseTool('Bash', ORIGINAL, stopper.signal)
  // The card is in the room even while the answer is held, because the request itself has reached
  // the server.
  const card = await until(() => messages('approval')[0]?.approval)
  if (!slowly) {
    open.release()
    // Without this wait a test could decide before the PC knows of the copy, and would then take
    // the path of the slow case by chance.
    await until(() => pc.logged('room.approval.mirrored'))
  }
  return {
    ...{ cloud, room, pc, card, verdict, release: open.release },
    stop: () => stopper.abort(),
    status: () => messages('approval')[0]?.approval?.status,
    inRoom: (email: string, decision: 'approve' | 'decline' | 'edit') =>
      cloud.rooms.call(email, 'room_approval_decide', { id: card.id, decision }),
    onPc: (decision: 'approve' | 'decline' | 'edit') =>
      pc.call('approval.decide', { id: card.localId, decision, updatedInput: EDITED }),
  }
}

test('the room sees the command, and only the asker decides it there', async () => {
  const { card, verdict, inRoom } = await openApproval()
  expect(card.summary).toContain(ORIGINAL.command)
  // The teammate sees the card, but the server refuses the decision.
  expect(() => inRoom(MATE, 'approve')).toThrow()
  inRoom(ASKER, 'approve')
  expect(await verdict).toEqual({ behavior: 'allow' })
})

test('on the PC each card names its room, a one-to-one room by the other person', async () => {
  const team = await roomTeam()
  const pc = await askerPc(team)
  const { userId } = team.cloud.accounts.session(MATE)
  const oneToOne = (team.cloud.rooms.call(ASKER, 'dm_open', { who: userId }) as { id: string }).id
  for (const room of [team.room, oneToOne]) {
    team.say(ASKER, `@AI ${room}`, room)
    const { options } = await pc.agentAsked(room)
    // The verdict stays open, so that the card remains in the list that is read below.
    void options.canUseTool('Bash', ORIGINAL, new AbortController().signal)
  }
  const titles = async () => {
    const { groups } = await pc.call('nudge.list', {})
    return groups.flatMap(({ items }) => items.map(({ where }) => where.title))
  }
  await vi.waitFor(async () => expect(await titles()).toEqual(['빵집', 'jun']), 15_000)
})

test('an edit on the PC runs as edited, and the room shows it', async () => {
  const { verdict, onPc, status } = await openApproval()
  expect(await onPc('edit')).toEqual({ ok: true })
  expect(await verdict).toEqual({ behavior: 'allow', updatedInput: EDITED })
  expect(status()).toBe('edited')
})

test('the decision that reached the server first holds', async () => {
  const { cloud, card, verdict, onPc } = await openApproval()
  Object.assign(cloud.rooms.approvals.get(card.id) ?? {}, { status: 'declined' }) // the PC does not know it yet
  // The server already holds a decision, so the approval does not count, and the agent gets the
  // decline.
  expect(await onPc('approve')).toEqual({ ok: false })
  expect(await verdict).toMatchObject({ behavior: 'deny' })
})

test('without the server nothing is decided', async () => {
  const { cloud, verdict, onPc } = await openApproval()
  // The request is cut before it reaches the server. The edit fails with an error and the card
  // stays open, so the decline below can still settle it.
  cloud.traffic.next('room_approval_decide', { cut: 'before' })
  await expect(onPc('edit')).rejects.toThrow('서버에 연결하지 못했어요 · 잠시 뒤 다시 해 주세요')
  expect(await onPc('decline')).toEqual({ ok: true })
  expect(await verdict).toMatchObject({ behavior: 'deny' })
})

test('after a sign-out a card can be refused, but not allowed', async () => {
  const { pc, verdict, onPc } = await openApproval()
  await pc.call('auth.signOut', {})
  await expect(onPc('approve')).rejects.toThrow('서버에 연결하지 못했어요')
  expect(await onPc('decline')).toEqual({ ok: true })
  expect(await verdict).toMatchObject({ behavior: 'deny' })
})

test('an edit whose answer is lost runs as edited, never as the original', async () => {
  const { cloud, pc, verdict, onPc } = await openApproval()
  // The server has taken the edit, but the PC only sees a failure. The verdict waits until a later
  // attempt learns of the decision, so the PC must keep the edited command until then.
  cloud.traffic.next('room_approval_decide', { cut: 'after' })
  await expect(onPc('edit')).rejects.toThrow()
  await pc.advanceClockUntil(() => pc.logged('room.approval.decided'))
  expect(await verdict).toEqual({ behavior: 'allow', updatedInput: EDITED })
})

test('an edit of which this PC knows nothing declines', async () => {
  const { verdict, inRoom } = await openApproval()
  // The decision in the room carries no command. Without one the agent is denied, because the
  // original is not what was approved.
  inRoom(ASKER, 'edit')
  expect(await verdict).toMatchObject({ behavior: 'deny' })
})

test('a card that is decided before its copy is confirmed is decided in the room too', async () => {
  const { onPc, release, status } = await openApproval(true)
  expect(await onPc('approve')).toEqual({ ok: true })
  // The confirmation comes after the decision, so the PC has to bring the decision to the copy
  // afterwards.
  release()
  await until(() => status() === 'approved')
})

test.each([false, true])(
  'a card that is given up closes its copy (still unconfirmed: %s)',
  async (slowly) => {
    const { stop, release, status, onPc } = await openApproval(slowly)
    // In the slow case the agent gives up before the PC knows of the copy, which must still be
    // closed once the confirmation arrives.
    stop()
    release()
    await until(() => status() === 'interrupted')
    expect(await onPc('approve')).toEqual({ ok: false })
  },
)
