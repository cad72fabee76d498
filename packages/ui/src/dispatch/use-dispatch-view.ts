import type { EngineClient } from '@pelmoria/contract'
import { useEffect } from 'react'
import { useAnswer } from '../client/use-answer'

const POLL_MS = 3000

/** What the central reports, asked again and again. After a failure, `unread` says why, and the last view stays. */
export const useDispatchView = (client: EngineClient) => {
  const { answer, problem, reload } = useAnswer(client, 'dispatch.list', {})
  useEffect(() => {
    const timer = setInterval(reload, POLL_MS)
    return () => clearInterval(timer)
  }, [reload])
  return { view: answer, unread: problem, reload }
}
