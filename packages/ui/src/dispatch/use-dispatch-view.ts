import type { EngineClient } from '@pelmoria/contract'
import { useAnswer } from '../client/use-answer'
import { useInterval } from '../kit'

const POLL_MS = 3000

/** Polls the central PC's agents and orders. After a failure, `loadError` has the reason and the last view stays. */
export const useDispatchView = (client: EngineClient) => {
  const { answer, problem, reload } = useAnswer(client, 'dispatch.list', {})
  useInterval(reload, POLL_MS)
  return { view: answer, loadError: problem, reload }
}
