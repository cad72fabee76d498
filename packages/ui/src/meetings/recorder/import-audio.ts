import { type EngineClient, MAX_MEETING_SEC, MEETING_SAMPLE_RATE } from '@pelmoria/contract'
import type { DecodedFile } from '../audio/decode-file'
import { errorText, isPcOnly, PC_TOO_OLD_TO_RECORD } from '../error-texts'
import { IMPORT_REFUSAL } from '../texts'
import { noteMeetingOwner } from './owners'
import { createPieceSender } from './piece-sender'
import { discardMeeting, processMeeting, stopAndStore } from './processing'
import { recorderStore as store } from './store'

export const IMPORT_ACCEPT = 'audio/*,.mp3,.m4a,.wav,.ogg,.webm,.flac'
const MAX_FILE_BYTES = 524_288_000
/** Samples per call, and calls per progress update. */
const PC_PIECES = { size: 8000, perUpdate: 20 }
const DEVICE_PIECES = { size: 160_000, perUpdate: 1 }

type Options = { device?: boolean; projectId?: string }

const refuse = (refusal: keyof typeof IMPORT_REFUSAL): never => {
  throw new Error(IMPORT_REFUSAL[refusal])
}

/** Decodes the file and sends it as a new meeting, piece by piece. After a failure the meeting is deleted. */
export const importAudioFile = async (file: File, client: EngineClient, options: Options = {}) => {
  if (store.state().phase !== 'idle') return
  store.patch({
    phase: 'importing',
    importName: file.name,
    importFraction: 0,
    captureError: null,
    capped: false,
  })
  let decoded: DecodedFile | undefined
  try {
    if (file.size > MAX_FILE_BYTES) refuse('too-large')
    const { decodeToMono } = await import('../audio/decode-file')
    decoded = await decodeToMono(file, MEETING_SAMPLE_RATE).catch(() => refuse('undecodable'))
    if (decoded.seconds > MAX_MEETING_SEC + decoded.paddingSec) refuse('too-long')
    const id = await sendAsMeeting(decoded, file, client, options)
    store.patch({ phase: 'idle' })
    processMeeting(id, client)
  } catch (error) {
    store.patch({ phase: 'idle', captureError: isPcOnly(error) ? PC_TOO_OLD_TO_RECORD : errorText(error) })
  } finally {
    decoded?.close()
  }
}

/**
 * A recorder writes its file until the meeting ends, so the start is `seconds` before the last change. Files from
 * archives without timestamps are dated 1980.
 */
const estimatedStart = ({ lastModified }: File, seconds: number) =>
  lastModified > Date.UTC(2000) && { startedAt: Math.round(lastModified - seconds * 1000) }

const sendAsMeeting = async (decoded: DecodedFile, file: File, client: EngineClient, options: Options) => {
  const { device = false, projectId } = options
  const { size, perUpdate } = device ? DEVICE_PIECES : PC_PIECES
  const length = Math.round(Math.min(decoded.seconds, MAX_MEETING_SEC) * MEETING_SAMPLE_RATE)
  const pieces = decoded.pieces(size, length)
  const next = async () => (await pieces.next().catch(() => refuse('undecodable'))).value

  // Decode the first piece before creating the meeting, so that a file without sound creates none.
  let piece = await next()
  if (!piece) refuse('undecodable')
  let id: string | undefined
  try {
    id = (
      await client.call('meeting.start', {
        source: 'import',
        fileName: file.name,
        ...(projectId && { projectId }),
        ...estimatedStart(file, decoded.seconds),
      })
    ).meetingId
    noteMeetingOwner(id, client)
    const send = createPieceSender(id, client, device)
    for (let index = 0; piece; index++, piece = await next()) {
      await send(piece, MEETING_SAMPLE_RATE)
      if (index % perUpdate === 0) store.patch({ importFraction: (index * size) / length })
    }
    for (let gap = 0; gap < decoded.gaps; gap++) await client.call('meeting.noteCaptureGap', { id })
    await stopAndStore(id, client)
    return id
  } catch (error) {
    await pieces.return()
    if (id) await discardMeeting(id, client)
    throw error
  }
}
