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

/**
 * Loads the view now and after every change, and passes it to `show`. A burst of events causes one call. Returns the
 * unsubscribe function.
 */
export const followDecisions = (client: EngineClient, show: (view: DecisionsView) => void) =>
  followAnswer(
    client,
    { ask: () => client.call('nudge.list', {}), changes: ({ type }) => CHANGES.includes(type), burstMs: 0 },
    // If the first call after a reconnect fails, the last view stays.
    ({ answer }) => answer && show(answer),
  ).stop

/** All pending decisions, kept current; undefined until the first answer. */
export const useDecisions = (client: EngineClient) => {
  const [view, setView] = useState<DecisionsView>()
  useEffect(() => followDecisions(client, setView), [client])
  return view
}

/** Whether the engine keeps a list of open decisions. Older engines do not. */
export const hasDecisionBox = (projectList?: { decisions?: number }) =>
  typeof projectList?.decisions === 'number'

/** Only an engine with a list of open decisions reports their number in `project.list`. */
export const useDecisionsSupported = (client: EngineClient) =>
  hasDecisionBox(useAnswer(client, 'project.list', {}, ({ type }) => type === 'project.changed').answer)
