import type { EngineClient } from '@pelmoria/contract'
import { useEffect } from 'react'
import { useAnswer } from '../client/use-answer'

const POLL_MS = 3000

/** Polls the central PC's agents and orders. After a failure, `unread` has the reason and the last view stays. */
export const useDispatchView = (client: EngineClient) => {
  const { answer, problem, reload } = useAnswer(client, 'dispatch.list', {})
  useEffect(() => {
    const timer = setInterval(reload, POLL_MS)
    return () => clearInterval(timer)
  }, [reload])
  return { view: answer, unread: problem, reload }
}
