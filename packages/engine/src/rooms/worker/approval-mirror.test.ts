/*
 * Runs the mirror against a real approval store and a stubbed room server to see that failed
 * requests are repeated when they should be. Each test copies a card with `mirror`, then calls
 * `sync` by hand.
 */
import { expect, test, vi } from 'vitest'
import { tempDb } from '../../../testing/temp-db'
import { ApprovalStore } from '../../approvals'
import { systemClock } from '../../core'
import { ApprovalMirror } from './approval-mirror'
import type { WorkerContext } from './worker-context'

const setUp = (server: object) => {
  const db = tempDb()
  const approvals = new ApprovalStore(db, systemClock)
  const wait = (answer: unknown) => answer
  const context = { server, wait, log() {}, logFailure() {}, emit() {} } as unknown as WorkerContext
  const card = approvals.create('room:1', 'Bash', '치우기', { command: 'rm a' })
  return { approvals, card, mirror: new ApprovalMirror(context, db, approvals) }
}

test('a card that the cloud did not answer for is shown in its room later, and the decision there holds', async () => {
  // The first copy fails and the second succeeds. A single `sync` then both shows the card and
  // applies the decision made on its copy.
  const openApproval = vi.fn().mockRejectedValueOnce(new Error('rpc_503')).mockResolvedValue('copy')
  const approvalStatus = async () => [{ id: 'copy', status: 'approved' }]
  const { approvals, card, mirror } = setUp({ openApproval, approvalStatus })
  await mirror.mirror(card, 'request')
  expect(approvals.get(card.id)?.status).toBe('pending')
  await mirror.sync()
  expect(openApproval).toHaveBeenLastCalledWith('request', '치우기', card.id)
  expect(approvals.get(card.id)?.status).toBe('approved')
})

test.each([
  [400, 1],
  [401, 2],
  [429, 2],
  [503, 2],
])('after a %i the close of a card in its room is asked for %i times', async (status, times) => {
  const closeApproval = vi.fn().mockRejectedValueOnce(Object.assign(new Error(`rpc_${status}`), { status }))
  const approvalStatus = async () => [{ id: 'copy', status: 'pending' }]
  const { approvals, card, mirror } = setUp({
    openApproval: async () => 'copy',
    approvalStatus,
    closeApproval,
  })
  await mirror.mirror(card, 'request')
  // `closed` is not called here, so the copy is closed by the first `sync`.
  approvals.closeOne(card.id, 'interrupted')
  // After a 503 the second round repeats the close and succeeds, and the third asks nothing more:
  // two calls. A 400 is final, so one call remains.
  for (let round = 0; round < 3; round++) await mirror.sync()
  expect(closeApproval).toHaveBeenCalledTimes(times)
})
