import { expect, test } from 'vitest'
import { FakeClock } from '../../testing/fake-clock'
import { tempDb } from '../../testing/temp-db'
import { ApprovalStore } from './approval-store'

const KEY = 'project:one'

const setUp = () => {
  const db = tempDb()
  const clock = new FakeClock()
  const approvals = new ApprovalStore(db, clock)
  const ask = (tool = 'Write', key = KEY) => approvals.create(key, tool, '파일 쓰기', { n: 1 })
  return { db, clock, approvals, ask }
}

test('an edited card wakes everyone who waits for it with the new input', async () => {
  const { approvals, ask } = setUp()
  const { id } = ask()
  const waiting = [approvals.waitFor(id), approvals.waitFor(id)]
  approvals.decide(id, 'edit', { n: 2 })
  const edited = { id, status: 'edited', input: { n: 2 } }
  expect(await Promise.all(waiting)).toMatchObject([edited, edited])
  expect(await approvals.waitFor(id)).toMatchObject(edited)
})

test('the first decision holds, whoever comes second', async () => {
  const { approvals, ask } = setUp()
  const { id } = ask()
  const answer = approvals.waitFor(id)
  expect(approvals.decide(id, 'decline')).toMatchObject({ status: 'declined' })
  expect(approvals.decide(id, 'approve')).toBeNull()
  expect(approvals.closePending(KEY, 'interrupted')).toEqual([])
  expect(await answer).toMatchObject({ status: 'declined' })
  expect(approvals.get(id)).toMatchObject({ status: 'declined' })
})

test('a card that may not be edited stays pending when someone tries', () => {
  const { approvals } = setUp()
  const { id } = approvals.create(KEY, 'Bash', '명령 실행', null, { noEdit: true })
  expect(approvals.decide(id, 'edit', {})).toBeNull()
  expect(approvals.pending(KEY)).toMatchObject([{ id, noEdit: true, input: null }])
  expect(approvals.decide(id, 'approve')).toMatchObject({ status: 'approved' })
})

test('a card shows a call in the order in which it runs', () => {
  const { approvals } = setUp()
  const command = 'true \u2067\u2066; rm x\u2069 \u2066# tidy up\u2069\u2069' // looks like "true # tidy up ; rm x"
  const shown = 'true ; rm x # tidy up'
  expect(approvals.create(KEY, 'Bash', command, { command })).toMatchObject({
    summary: shown,
    input: { command: shown },
  })
})

test('closing takes the pending cards of one conversation, or of one prefix, and leaves the kept tools', () => {
  const { approvals, ask } = setUp()
  const mail = ask('mail:reply')
  const write = ask()
  const other = ask('check:disk', 'zun:pc')
  expect(approvals.closePending(KEY, 'interrupted', ({ tool }) => tool === 'mail:reply')).toMatchObject([
    { id: write.id, status: 'interrupted' },
  ])
  expect(approvals.pending().map(({ id }) => id)).toEqual([mail.id, other.id])
  expect(approvals.closeByToolPrefix('check:', 'interrupted')).toMatchObject([{ id: other.id }])
  expect(approvals.pending()).toMatchObject([{ id: mail.id }])
})

test('cards left pending by a restart are still listed, oldest first, and can be decided', async () => {
  const { db, clock, approvals, ask } = setUp()
  const askedAt = clock.now()
  const first = ask()
  await clock.advance(1000)
  const second = ask()
  approvals.decide(ask().id, 'approve')

  const restarted = new ApprovalStore(db, clock)
  expect(restarted.pendingAsked()).toEqual([
    { approval: first, askedAt },
    { approval: second, askedAt: askedAt + 1000 },
  ])
  expect(restarted.decide(first.id, 'approve')).toMatchObject({ status: 'approved' })
  expect(restarted.pending(KEY)).toEqual([second])
})
