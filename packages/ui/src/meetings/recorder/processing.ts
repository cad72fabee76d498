// What the person can do with a recording that has ended.
import type { EngineClient } from '@pelmoria/contract'
import { CANCELLED_TEXT, errorText, meetingErrorCode, notDeletedText } from '../error-texts'
import { clientFor } from './owners'
import { recorderStore } from './store'

/** Starts making the minutes, without waiting for them. */
export const processMeeting = (id: string, client: EngineClient): void => {
  recorderStore.setProcessError(id, null)
  clientFor(id, client)
    .call('meeting.process', { id })
    .catch((error) => {
      const code = meetingErrorCode(error)
      if (code === 'meeting_process_cancelled') recorderStore.setLeftover(id, CANCELLED_TEXT)
      else if (code !== 'meeting_already_processing') recorderStore.setProcessError(id, code)
    })
}

export const stopAndStore = async (id: string, client: EngineClient, numSpeakers = 0): Promise<void> => {
  const { meeting } = await client.call('meeting.stop', { id, ...(numSpeakers > 0 && { numSpeakers }) })
  recorderStore.upsertRecord(meeting)
}

/** Stops a leftover meeting if it is still recording. Returns false when that failed. */
const stopLeftover = async (id: string, client: EngineClient): Promise<boolean> => {
  try {
    if (recorderStore.state().records[id]?.status === 'recording')
      await stopAndStore(id, clientFor(id, client))
    return true
  } catch (error) {
    recorderStore.setLeftover(id, errorText(error))
    return false
  }
}

/** Starts the minutes of a recording that waited for the person to choose between minutes and deletion. */
export const processLeftover = async (id: string, client: EngineClient): Promise<void> => {
  if (!(await stopLeftover(id, client))) return
  recorderStore.clearLeftover(id)
  processMeeting(id, client)
}

/** Cancels the making of minutes. The person can then choose again: make them, or delete the recording. */
export const cancelProcessing = (id: string, client: EngineClient): Promise<void> =>
  clientFor(id, client)
    .call('meeting.cancel', { id })
    .then(() => {
      if (recorderStore.state().records[id]?.status === 'recorded')
        recorderStore.setLeftover(id, CANCELLED_TEXT)
    })
    .catch(() => {}) // the meeting's events correct the bar

/** Deletes a recording that has no minutes. If it is still running, it is stopped first. */
export const deleteRecording = async (id: string, client: EngineClient): Promise<void> => {
  if (!(await stopLeftover(id, client))) return
  try {
    await clientFor(id, client).call('meeting.delete', { id })
  } catch (error) {
    if (meetingErrorCode(error) !== 'meeting_not_found')
      return recorderStore.setLeftover(id, notDeletedText(error))
  }
  recorderStore.forget(id)
}

/** Deletes a meeting whose start or import failed. Errors are ignored here: the person sees the first failure. */
export const discardMeeting = async (id: string, client: EngineClient): Promise<void> => {
  await client.call('meeting.stop', { id }).catch(() => {})
  await client.call('meeting.delete', { id }).catch(() => {})
}
