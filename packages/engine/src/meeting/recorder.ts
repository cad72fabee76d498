import {
  MAX_MEETING_SEC,
  type MeetingModelIds,
  type MeetingRecord,
  type MeetingStartArgs,
} from '@pelmoria/contract'
import { Alarm, type Clock, errorText } from '../core'
import { meetingError } from './meeting-error'
import type { MeetingStore } from './meeting-store'
import { MeetingWavWriter } from './wav'

/**
 * A recording ends after this time without audio from its device. A device gives up after five minutes without a
 * connection, and cannot report that.
 */
const DEVICE_SILENCE_MS = 6 * 60_000

interface RecorderDeps {
  store: MeetingStore
  models: MeetingModelIds
  clock: Clock
  emitRecord(record: MeetingRecord): void
  log(line: string): void
  maxAudioSec?: number
}

interface Recording {
  id: string
  writer: MeetingWavWriter
  lastSeq: number
  /** Whether a paired device, such as a phone, makes the recording. */
  device: boolean
}

export type MeetingRecorder = ReturnType<typeof createMeetingRecorder>

/** Manages the single recording that may run at a time. */
export const createMeetingRecorder = (deps: RecorderDeps) => {
  const { store, models, clock, emitRecord, log, maxAudioSec = MAX_MEETING_SEC } = deps
  const silenceAlarm = new Alarm(clock)
  let active: Recording | null = null

  const recordingFor = (id: string, fromDevice: boolean): Recording => {
    if (active?.id !== id) throw meetingError('meeting_not_recording')
    if (fromDevice && !active.device) throw meetingError('meeting_recording_at_pc')
    return active
  }

  const emitAndReturn = (record: MeetingRecord): MeetingRecord => {
    emitRecord(record)
    return record
  }

  const release = ({ writer }: Recording): void => {
    active = null
    silenceAlarm.clear()
    try {
      writer.close()
    } catch (error) {
      log(`[meeting] closing the recording failed: ${errorText(error)}`)
    }
  }

  const finish = (recording: Recording, extra?: Pick<MeetingRecord, 'error' | 'numClustersHint'>) => {
    release(recording)
    const { durationSec } = recording.writer
    const record: MeetingRecord = {
      ...store.getOrThrow(recording.id),
      status: 'recorded',
      durationSec,
      ...extra,
    }
    return emitAndReturn(store.saveOrKeep(record, { error: 'meeting_disk_write_failed' }))
  }

  const restartSilenceAlarm = (recording: Recording): void => {
    if (!recording.device) return
    silenceAlarm.set(clock.now() + DEVICE_SILENCE_MS, () =>
      finish(recording, { error: 'meeting_device_lost' }),
    )
  }

  return {
    isLive: (id: string): boolean => active?.id === id,

    /** The length of the running recording. Its record gets the length only at the end. */
    secondsOf: (id: string): number | undefined =>
      active?.id === id ? active.writer.durationSec : undefined,

    start(args: MeetingStartArgs, device: boolean): MeetingRecord {
      if (active) throw meetingError('meeting_already_recording')
      const record = store.create(args, models)
      try {
        const writer = MeetingWavWriter.create(store.audioPath(record.id), () => clock.now())
        active = { id: record.id, writer, lastSeq: 0, device }
      } catch (error) {
        store.deleteMeeting(record.id)
        throw error
      }
      restartSilenceAlarm(active)
      return emitAndReturn(record)
    },

    /** Adds a chunk of audio. Returns false when the chunk was sent before. */
    append(
      id: string,
      samples: Float32Array,
      sampleRate: number,
      seq: number | null,
      device: boolean,
    ): boolean {
      const recording = recordingFor(id, device)
      const { writer } = recording
      restartSilenceAlarm(recording)
      if (seq !== null) {
        if (seq <= recording.lastSeq) return false
        recording.lastSeq = seq
      }
      const room = Math.max(0, Math.ceil((maxAudioSec - writer.durationSec) * sampleRate))
      try {
        writer.append(samples.subarray(0, room), sampleRate)
      } catch (error) {
        log(`[meeting] writing the recording failed: ${errorText(error)}`)
        finish(recording, { error: 'meeting_disk_write_failed' })
        throw meetingError('meeting_disk_write_failed')
      }
      if (writer.durationSec >= maxAudioSec) finish(recording)
      return true
    },

    noteCaptureGap(id: string, device: boolean): void {
      recordingFor(id, device) // throws if this meeting is not being recorded
      const record = store.getOrThrow(id)
      emitRecord(store.save({ ...record, captureGaps: record.captureGaps + 1 }))
    },

    /**
     * Ends the recording. If it is no longer running, repairs its file if necessary and sets the number of speakers.
     */
    stop(id: string, numClusters: number | null, device: boolean): MeetingRecord {
      const hint = numClusters === null ? undefined : { numClustersHint: numClusters }
      if (active?.id === id) return finish(recordingFor(id, device), hint)
      let record = store.getOrThrow(id)
      if (record.status === 'recording') record = emitAndReturn(store.recover(id))
      return hint && record.status === 'recorded' ? emitAndReturn(store.save({ ...record, ...hint })) : record
    },

    flushForQuit(): void {
      try {
        active?.writer.flushHeader()
      } catch (error) {
        log(`[meeting] flushing the recording on quit failed: ${errorText(error)}`)
      }
    },

    /** Closes the file. The record stays "recording", and the next start recovers it. */
    close(): void {
      if (active) release(active)
    },
  }
}
