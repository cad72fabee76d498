/*
 * Describes a meeting's live view as a followed state: how to ask for it, and how each engine
 * event changes it. The hook hands that description to `useFollowedState` and returns the view,
 * which is undefined until known.
 */
import type { EngineClient, EngineEvent, MeetingLiveView } from '@pelmoria/contract'
import type { StateSource } from '../../client/follow-state'
import { olderPc } from '../../client/older-pc'
import { useFollowedState } from '../../client/use-followed-state'

/** `older`: the PC's engine is too old to have a live view. */
export type LiveView = Omit<MeetingLiveView, 'meetingId'> & { older?: boolean }

const upsert = <Item extends { id: string }>(list: Item[], item: Item): Item[] =>
  list.some(({ id }) => id === item.id)
    ? list.map((one) => (one.id === item.id ? item : one))
    : [...list, item]

/**
 * Returns the same object for events of other meetings or types, so those change nothing.
 */
const afterEvent = (view: LiveView, id: string, event: EngineEvent): LiveView => {
  if ((event.type !== 'meeting.live' && event.type !== 'meeting.ask') || event.meetingId !== id) return view
  if (event.type === 'meeting.ask') return { ...view, asks: upsert(view.asks, event.ask) }
  const added = event.lines.filter(({ start }) => !view.lines.some((line) => line.start === start))
  return { ...view, state: event.state, lines: [...view.lines, ...added] }
}

export const liveViewOf = (id: string): StateSource<LiveView | undefined> => ({
  known: undefined,
  // A failed call becomes an "off" view without lines, so the screen gets a state instead of an
  // error.
  ask: (_, { call }) =>
    call('meeting.live', { id }).catch(
      (error): LiveView => ({ state: 'off', lines: [], asks: [], older: olderPc(error) }),
    ),
  // Without a view there is nothing to add to, so it stays undefined.
  apply: (view, event) => view && afterEvent(view, id, event),
})

/** A meeting's transcript and questions as they grow. */
export const useLiveView = (client: EngineClient, id: string): LiveView | undefined =>
  useFollowedState(client, id, liveViewOf(id))[0]
