import type { EngineClient, MeetingView } from '@pelmoria/contract'
import { useEffect, useMemo, useState } from 'react'

/** The engine's meetings, newest first. `set` takes a meeting from an answer without waiting for its event. */
export const useMeetings = (client: EngineClient) => {
  const [list, setList] = useState<MeetingView[]>([])
  const [loaded, setLoaded] = useState(false)
  useEffect(() => {
    let following = true
    const unsubscribe = client.onEvent((event) => {
      if (event.type === 'meeting.changed') {
        setList((now) => [event.meeting, ...now.filter(({ id }) => id !== event.meeting.id)])
      }
      if (event.type === 'meeting.removed') setList((now) => now.filter(({ id }) => id !== event.id))
    })
    client
      .call('meeting.list', {})
      .then(({ meetings }) => following && setList(meetings))
      .catch(() => {}) // the events still fill the list
      .finally(() => setLoaded(true))
    return () => {
      following = false
      unsubscribe()
    }
  }, [client])
  const meetings = useMemo(() => list.toSorted((a, b) => b.startedAt - a.startedAt), [list])
  const set = (meeting: MeetingView) =>
    setList((now) => now.map((one) => (one.id === meeting.id ? meeting : one)))
  return { meetings, loaded, set }
}
