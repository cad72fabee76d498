// The steps of a message with files, for the worker and the tools alike.
import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import type { UploadSlot } from '@pelmoria/contract'
import { bounded, type Clock, TimedOut } from '../core'
import type { RoomLive, RoomSendExtras } from './room-live'

const PIECE_BYTES = 1024 * 1024
const ACK_WAIT_MS = 20_000
/** The storage holds the object already, from an earlier try. */
const ALREADY_STORED = 412

/**
 * A file's bytes with their hash; null when it no longer has that size. They are kept, so that what goes up is what was
 * hashed, and read in pieces, so that the engine never stalls.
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

/** Null when the file is stored, else the status of the refusal. */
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

/** Sends a message and waits for the store's word on it; null when none comes in time. */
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
