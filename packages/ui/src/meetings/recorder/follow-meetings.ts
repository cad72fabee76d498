import type { EngineClient, MeetingView } from '@pelmoria/contract'
import { useEffect } from 'react'
import { forgetMeetingsOf, noteMeetingOwner } from './owners'
import { recorderStore } from './store'

/**
 * Keeps the recorder's records of one engine current, and finds recordings that a crash, a quit or a reload left
 * unfinished. Returns the unsubscribe function.
 */
export const followMeetings = (client: EngineClient): (() => void) => {
  let following = true
  const unsubscribe = client.onEvent((event) => {
    if (event.type === 'meeting.changed') {
      // A starting engine reports recovered recordings by event before it answers `meeting.list`.
      if (event.meeting.status === 'recorded') addUnfinished(event.meeting, client)
      noteMeetingOwner(event.meeting.id, client)
      recorderStore.upsertRecord(event.meeting)
    }
    if (event.type === 'meeting.progress') recorderStore.setProgress(event.progress)
    if (event.type === 'meeting.removed') recorderStore.forget(event.id)
  })
  client
    .call('meeting.list', {})
    .then(({ meetings }) => {
      for (const meeting of following ? meetings : []) addUnfinished(meeting, client)
    })
    .catch(() => {}) // the events still come
  return () => {
    following = false
    unsubscribe()
    forgetMeetingsOf(client)
  }
}

/** Adds an unfinished meeting whose start this page has not seen. */
const addUnfinished = (meeting: MeetingView, client: EngineClient) => {
  const { id, status, hasAudio } = meeting
  const { records, meetingId } = recorderStore.state()
  noteMeetingOwner(id, client)
  if (id in records || id === meetingId || status === 'done') return
  if (status !== 'processing' && !hasAudio) return
  recorderStore.upsertRecord(meeting)
  if (status === 'recording' || status === 'recorded') recorderStore.setLeftover(id)
}

export const useMeetingRecorder = (client: EngineClient) => useEffect(() => followMeetings(client), [client])
