/*
 * Loads a meeting's live view and keeps it current from the engine's events. It subscribes before
 * it asks, so nothing is missed in between: events that precede the answer queue in `early` and
 * are folded over it, later ones are applied directly. Either way `take` stores the result and
 * shows it.
 */
import type { EngineClient, EngineEvent, MeetingLiveView } from '@pelmoria/contract'
import { olderPc } from '../../client/older-pc'

/** `older`: the PC's engine has no live view. */
export type LiveView = Omit<MeetingLiveView, 'meetingId'> & { older?: boolean }

const upsert = <Item extends { id: string }>(list: Item[], item: Item): Item[] =>
  list.some(({ id }) => id === item.id)
    ? list.map((one) => (one.id === item.id ? item : one))
    : [...list, item]

type LiveEvent = Extract<EngineEvent, { type: 'meeting.live' | 'meeting.ask' }>

const after = (view: LiveView, event: LiveEvent): LiveView => {
  if (event.type === 'meeting.ask') return { ...view, asks: upsert(view.asks, event.ask) }
  // A line is known by its `start`, as an early event may repeat lines of the answer. With 0 and 4
  // in view, an event with 4 and 9 adds only 9.
  const added = event.lines.filter(({ start }) => !view.lines.some((line) => line.start === start))
  return { ...view, state: event.state, lines: [...view.lines, ...added] }
}

/** Shows a meeting's transcript and questions as they grow. Events that come while they load are applied afterwards. */
export const followLive = (
  client: EngineClient,
  id: string,
  show: (view: LiveView) => void,
): (() => void) => {
  const early: LiveEvent[] = []
  let view: LiveView | undefined
  let following = true
  const take = (next: LiveView) => {
    view = next
    if (following) show(next)
  }
  const unsubscribe = client.onEvent((event) => {
    if ((event.type !== 'meeting.live' && event.type !== 'meeting.ask') || event.meetingId !== id) return
    if (view) take(after(view, event))
    else early.push(event)
  })
  client.call('meeting.live', { id }).then(
    (answer) => take(early.reduce(after, answer)),
    (error) => {
      // The "off" view is final, so later events must not build on it.
      unsubscribe()
      take({ state: 'off', lines: [], asks: [], older: olderPc(error) })
    },
  )
  return () => {
    // Unsubscribing does not cancel a pending `meeting.live` call; this flag keeps its late answer
    // from `show`.
    following = false
    unsubscribe()
  }
}
