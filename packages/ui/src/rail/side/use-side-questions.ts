import type { EngineClient, EngineEvent } from '@pelmoria/contract'
import { useFollowedState } from '../../client/use-followed-state'
import { useInterval } from '../../kit'
import { isAnswering, NOTHING_ASKED, type SideState, withAsked, withItem, withProblem } from './side-state'

/** While a question is open, its answer is polled this often, in case the event was missed. */
const SIDE_RECHECK_MS = 10_000

/** The side questions of a conversation, kept current, and `ask`, which returns whether the question was accepted. */
export const useSideQuestions = (client: EngineClient, sessionKey: string) => {
  const isHere = (event: EngineEvent) => 'sessionKey' in event && event.sessionKey === sessionKey
  const [state, { change, reload }] = useFollowedState<SideState>(client, sessionKey, {
    known: NOTHING_ASKED,
    ask: (now) =>
      client.call('session.sides', { key: sessionKey }).then(
        (answer) => ({ ...now, ...answer }),
        (problem) => withProblem(now, problem),
      ),
    apply: (now, event) => (event.type === 'side.changed' && isHere(event) ? withItem(now, event.item) : now),
    // Ask again after both events: side questions are possible from the end of the first turn until the conversation is
    // cleared.
    changes: (event) => isHere(event) && (event.type === 'turn.ended' || event.type === 'session.cleared'),
  })
  useInterval(reload, SIDE_RECHECK_MS, isAnswering(state))

  const ask = async (question: string): Promise<boolean> => {
    change((now) => ({ ...now, error: null }))
    try {
      const { item } = await client.call('session.side', { key: sessionKey, question })
      change((now) => withAsked(now, item))
      return true
    } catch (problem) {
      change((now) => withProblem(now, problem))
      return false
    }
  }
  return { state, ask }
}
