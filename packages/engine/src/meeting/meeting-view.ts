/*
 * Builds what the pages get of a meeting from its record. Whether audio exists is passed in,
 * because the record does not hold it. Optional fields become null, except `isCut`, which is left
 * out unless set. Notes come sorted, and carry context from the transcript only once the meeting
 * is done.
 */
import { type MeetingRecord, type MeetingView, meetingTitle } from '@pelmoria/contract'
import { labelResolver, noteContext, sortedNotes } from './minutes/note-context'

export const meetingView = (record: MeetingRecord, hasAudio: boolean): MeetingView => {
  const { id, status, source, startedAt, durationSec, captureGaps, minutesPath } = record
  const nameOf = labelResolver(record)
  return {
    id,
    title: meetingTitle(record),
    status,
    source,
    fileName: record.importedFileName ?? null,
    startedAt,
    durationSec,
    captureGaps,
    ...(record.isCut && { isCut: true }),
    minutesPath,
    speakers: record.clusters.map(({ speaker, autoMatched, profileId, seconds }) => ({
      n: speaker,
      name: nameOf(speaker),
      auto: autoMatched === true,
      profileId,
      seconds,
    })),
    error: record.error ?? null,
    hasAudio,
    notes: sortedNotes(record).map(({ id, at, text }) => ({
      id,
      at,
      text,
      context: status === 'done' ? noteContext(record, at) : [],
    })),
    projectId: record.projectId ?? null,
  }
}
