import type { EngineClient, MailStatus } from '@pelmoria/contract'
import { useEffect, useState } from 'react'
import { followAnswer } from '../../client/follow-answer'
import { olderPc } from '../../client/older-pc'

const MAIL_RETRY_MS = 5000

/** The autopilot's status, kept current: none while it loads, "old" when the PC's application has no autopilot. */
export const useMailStatus = (client: EngineClient) => {
  const [status, setStatus] = useState<MailStatus | 'old'>()
  useEffect(() => {
    let retry: ReturnType<typeof setTimeout> | undefined
    const follower = followAnswer(
      client,
      {
        ask: () => client.call('mail.status', {}),
        changes: ({ type }) => type === 'mail.changed' || type === 'google.changed',
      },
      ({ answer, problem }) => {
        clearTimeout(retry)
        if (problem === undefined) setStatus(Array.isArray(answer?.accounts) ? answer : 'old')
        else if (olderPc({ message: problem })) setStatus('old')
        else retry = setTimeout(follower.reload, MAIL_RETRY_MS)
      },
    )
    return () => {
      clearTimeout(retry)
      follower.stop()
    }
  }, [client])
  return [status, setStatus] as const
}
