import type { CloudRpc } from '../cloud/rest'
import type { CloudChanges } from './cloud-changes'

/**
 * Wraps the cloud calls of team rooms and PC jobs. Their results tell `changes` whether the change stream is needed.
 */
export const watchedRpc =
  (rpc: CloudRpc, changes: Pick<CloudChanges, 'roomsSeen' | 'jobsActive'>): CloudRpc =>
  async (fn, args) => {
    const answer = await rpc(fn, args)
    const rows = Array.isArray(answer) ? answer.length : undefined
    if (fn === 'room_list' && rows !== undefined) changes.roomsSeen(rows)
    if (fn === 'pc_job_send' || (fn === 'pc_job_claim' && rows)) changes.jobsActive()
    return answer
  }
