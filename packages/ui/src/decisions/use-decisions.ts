import type { DecisionsView, EngineClient, EngineEvent } from '@pelmoria/contract'
import { useEffect, useState } from 'react'
import { followAnswer } from '../client/follow-answer'
import { useAnswer } from '../client/use-answer'

const CHANGES: readonly EngineEvent['type'][] = [
  'approval.requested',
  'approval.decided',
  'nudge.changed',
  'session.removed',
  'project.changed',
]

/** Shows the view now and after every change, until the function that it gives is called. A burst of events costs one call. */
export const followDecisions = (client: EngineClient, show: (view: DecisionsView) => void) => {
  let queued = false
  const queueReload = ({ type }: EngineEvent) => {
    if (queued || !CHANGES.includes(type)) return
    queued = true
    queueMicrotask(() => {
      queued = false
      follower.reload()
    })
  }
  const follower = followAnswer(
    client,
    { ask: () => client.call('nudge.list', {}), changes: () => false },
    // What is shown stays also when the first question over a mended line fails.
    ({ answer }) => answer && show(answer),
  )
  const unsubscribe = client.onEvent(queueReload)
  return () => {
    unsubscribe()
    follower.stop()
  }
}

/** Everything that waits for the person, kept current; undefined until the first answer. */
export const useDecisions = (client: EngineClient) => {
  const [view, setView] = useState<DecisionsView>()
  useEffect(() => followDecisions(client, setView), [client])
  return view
}

/** An older engine has no decision box. */
export const hasDecisionBox = (projectList?: { decisions?: number }) =>
  typeof projectList?.decisions === 'number'

export const useDecisionsSupported = (client: EngineClient) =>
  hasDecisionBox(useAnswer(client, 'project.list', {}, ({ type }) => type === 'project.changed').answer)
