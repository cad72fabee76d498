/*
 * Keeps a client's meetings in followed state that is filled by one list call and then updated by
 * events. The state holds them in arrival order, and sorting happens only on the way out.
 */
import type { EngineClient, EngineEvent, MeetingView } from '@pelmoria/contract'
import { useMemo } from 'react'
import { useFollowedState } from '../../client/use-followed-state'

interface MeetingList {
  list: readonly MeetingView[]
  loaded: boolean
}

const afterEvent = (now: MeetingList, event: EngineEvent): MeetingList => {
  if (event.type !== 'meeting.changed' && event.type !== 'meeting.removed') return now
  const changed = event.type === 'meeting.changed' ? [event.meeting] : []
  const id = event.type === 'meeting.changed' ? event.meeting.id : event.id
  // Dropping the old entry before adding the new one keeps each id unique. A removal adds nothing
  // back.
  return { ...now, list: [...changed, ...now.list.filter((one) => one.id !== id)] }
}

/** The engine's meetings, newest first. `set` stores a meeting from a call's answer without waiting for its event. */
export const useMeetings = (client: EngineClient) => {
  const [{ list, loaded }, { change }] = useFollowedState<MeetingList>(client, 'meetings', {
    known: { list: [], loaded: false },
    ask: ({ list }) =>
      client.call('meeting.list', {}).then(
        ({ meetings }) => ({ list: meetings, loaded: true }),
        () => ({ list, loaded: true }), // the events still fill the list
      ),
    apply: afterEvent,
  })
  const meetings = useMemo(() => list.toSorted((a, b) => b.startedAt - a.startedAt), [list])
  // Replaces a known meeting only. An answer that arrives after the meeting was removed therefore
  // does not bring it back.
  const set = (meeting: MeetingView) =>
    change((now) => ({ ...now, list: now.list.map((one) => (one.id === meeting.id ? meeting : one)) }))
  return { meetings, loaded, set }
}
