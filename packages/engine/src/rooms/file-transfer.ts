// The steps of sending a message with files, for the worker and the tools.
import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import type { UploadSlot } from '@pelmoria/contract'
import { bounded, type Clock, TimedOut } from '../core'
import type { RoomLive, RoomSendExtras } from './room-live'

const PIECE_BYTES = 1024 * 1024
const ACK_WAIT_MS = 20_000
/** The HTTP status when the storage already has the object from an earlier attempt. */
const ALREADY_STORED = 412

/**
 * Reads a file with its hash; null when its size is not `size`. Keeps the bytes, so that exactly what was hashed is
 * uploaded, and reads in chunks, so that the engine is not blocked.
 */
export const readSized = async (
  file: string,
  size: number,
): Promise<{ bytes: Blob; sha256: string } | null> => {
  const hash = createHash('sha256')
  const pieces: Blob[] = []
  // `end` is inclusive: one byte more shows that the file has grown.
  for await (const piece of createReadStream(file, { end: size, highWaterMark: PIECE_BYTES })) {
    hash.update(piece)
    pieces.push(new Blob([piece]))
  }
  const bytes = new Blob(pieces)
  return bytes.size === size ? { bytes, sha256: hash.digest('hex') } : null
}

/** Uploads a file. Returns null when it is stored, else the HTTP status of the refusal. */
export const putFile = async (
  slot: UploadSlot | undefined,
  bytes: Blob,
  signal: AbortSignal,
): Promise<number | null> => {
  if (!slot) throw new Error('bad_answer')
  const { url, headers } = slot
  const response = await fetch(url, { method: 'PUT', headers, body: bytes, redirect: 'error', signal })
  await response.body?.cancel()
  return response.ok || response.status === ALREADY_STORED ? null : response.status
}

interface Outgoing extends RoomSendExtras {
  roomId: string
  id: string
  body: string
}

/** Sends a message and waits for the store's confirmation; null when none comes in time. */
export const sendAndConfirm = async (
  live: RoomLive,
  { roomId, id, body, ...extras }: Outgoing,
  limits: { clock: Clock; signal: AbortSignal },
): Promise<{ error: string | null } | null> => {
  let stopListening = () => {}
  const acked = new Promise<{ error: string | null }>((resolve, reject) => {
    stopListening = live.onEvent((event) => {
      if (event.kind === 'acked' && event.id === id) resolve(event)
    })
    live.send(roomId, body, id, extras).catch(reject)
  })
  try {
    return await bounded(acked, { ...limits, ms: ACK_WAIT_MS })
  } catch (error) {
    if (error instanceof TimedOut) return null
    throw error
  } finally {
    stopListening()
  }
}
