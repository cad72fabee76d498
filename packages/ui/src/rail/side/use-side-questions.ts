import type { EngineClient } from '@pelmoria/contract'
import { useEffect, useState } from 'react'
import { isAnswering, NOTHING_ASKED, withAsked, withItem, withProblem } from './side-state'

/** An answer whose event was missed still arrives. */
const SIDE_RECHECK_MS = 10_000

/** The side questions of a conversation, kept current, and a way to ask one that tells whether it was taken. */
export const useSideQuestions = (client: EngineClient, sessionKey: string) => {
  const [state, setState] = useState(NOTHING_ASKED)
  const answering = isAnswering(state)

  useEffect(() => {
    let live = true
    const load = () =>
      client.call('session.sides', { key: sessionKey }).then(
        (answer) => live && setState((now) => ({ ...now, ...answer })),
        (problem) => live && setState((now) => withProblem(now, problem)),
      )
    load()
    const recheck = answering ? setInterval(load, SIDE_RECHECK_MS) : undefined
    const stop = client.onEvent((event) => {
      if (!('sessionKey' in event) || event.sessionKey !== sessionKey) return
      if (event.type === 'side.changed') setState((now) => withItem(now, event.item))
      // The first turn gives the agent something to know, and a new beginning takes it away.
      else if (event.type === 'turn.ended' || event.type === 'session.cleared') load()
    })
    return () => {
      live = false
      clearInterval(recheck)
      stop()
    }
  }, [client, sessionKey, answering])

  const ask = async (question: string): Promise<boolean> => {
    setState((now) => ({ ...now, error: null }))
    try {
      const { item } = await client.call('session.side', { key: sessionKey, question })
      setState((now) => withAsked(now, item))
      return true
    } catch (problem) {
      setState((now) => withProblem(now, problem))
      return false
    }
  }
  return { state, ask }
}
