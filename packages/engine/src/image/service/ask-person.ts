import type { ApprovalStore } from '../../approvals'
import type { Core } from '../../core'
import type { SessionManager } from '../../sessions'
import type { AskedRun } from './image-deps'

interface AskDeps extends Pick<Core, 'emit' | 'log'> {
  approvals: ApprovalStore
  sessions: Pick<SessionManager, 'get' | 'zun'>
}

/** Shows an approval card for a run in the given conversation; without a key, in the assistant's. */
export const askPerson =
  ({ approvals, sessions, emit, log }: AskDeps) =>
  (sessionKey: string | null, tool: string, summary: string, input: object): AskedRun => {
    const key = sessionKey ?? sessions.zun.key
    const refreshView = () => sessions.get(key)?.refreshView()
    const approval = approvals.create(key, tool, summary, input, { noEdit: true }) // it must run as it was priced
    const { id } = approval
    log('approval.requested', key, { id, tool })
    emit({ type: 'approval.requested', approval })
    refreshView()
    return {
      id,
      done: approvals.waitFor(id).then(({ status }) => {
        refreshView()
        return status === 'approved'
      }),
      close() {
        const closed = approvals.decide(id, 'decline')
        if (closed) emit({ type: 'approval.decided', approval: closed })
      },
    }
  }
