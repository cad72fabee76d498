import { expect, test, vi } from 'vitest'
import { tempDb } from '../../../testing/temp-db'
import { ApprovalStore } from '../../approvals'
import { systemClock } from '../../core'
import { ApprovalMirror } from './approval-mirror'
import type { WorkerContext } from './worker-context'

test('a card that the cloud did not answer for is shown in its room later, and the decision there holds', async () => {
  const db = tempDb()
  const approvals = new ApprovalStore(db, systemClock)
  const openApproval = vi.fn().mockRejectedValueOnce(new Error('rpc_503')).mockResolvedValue('copy')
  const server = { openApproval, approvalStatus: async () => [{ id: 'copy', status: 'approved' }] }
  const mirror = new ApprovalMirror(
    {
      server,
      wait: (answer: unknown) => answer,
      log() {},
      failed() {},
      emit() {},
    } as unknown as WorkerContext,
    db,
    approvals,
  )
  const card = approvals.create('room:1', 'Bash', '치우기', { command: 'rm a' })
  await mirror.mirror(card, 'request')
  expect(approvals.get(card.id)?.status).toBe('pending')
  await mirror.sync()
  expect(openApproval).toHaveBeenLastCalledWith('request', '치우기', card.id)
  expect(approvals.get(card.id)?.status).toBe('approved')
})
