// The two ways to send a piece of sound to the engine.
import { type EngineClient, PCM16_SCALE } from '@pelmoria/contract'
import { isLinkDown } from '../../client/link-down'

const RETRY_MS = [500, 1000, 2000, 5000]
const GIVE_UP_MS = 300_000
/** Bytes per `String.fromCharCode` call. Each byte is an argument, and their number is limited. */
const GROUP = 32_768

export const pcm16Base64 = (samples: Float32Array): string => {
  const view = new DataView(new ArrayBuffer(samples.length * 2))
  samples.forEach((sample, index) => {
    const clamped = Number.isFinite(sample) ? Math.max(-1, Math.min(1, sample)) : 0
    view.setInt16(index * 2, Math.round(clamped * PCM16_SCALE), true)
  })
  const bytes = new Uint8Array(view.buffer)
  let text = ''
  for (let at = 0; at < bytes.length; at += GROUP)
    text += String.fromCharCode(...bytes.subarray(at, at + GROUP))
  return btoa(text)
}

/** Sends sound recorded on this PC as raw floats, without a retry. */
export const appendAudio = async (
  id: string,
  samples: Float32Array,
  sampleRate: number,
  client: EngineClient,
) => {
  const pcm = new Uint8Array(samples.buffer, samples.byteOffset, samples.byteLength)
  await client.call('meeting.appendAudio', { id, pcm, sampleRate })
}

type DevicePiece = { id: string; samples: Float32Array; rate: number; seq: number }

/**
 * Sends sound from a paired device over the relay, and retries while the connection is down. The engine ignores a `seq`
 * that it already has.
 */
export const sendDevicePiece = async (client: EngineClient, { id, samples, rate, seq }: DevicePiece) => {
  const params = { id, pcm16: pcm16Base64(samples), sampleRate: rate, seq }
  const began = Date.now()
  for (let attempt = 0; ; attempt++) {
    try {
      await client.call('meeting.appendAudio', params)
      return
    } catch (error) {
      if (!isLinkDown(error) || Date.now() - began >= GIVE_UP_MS) throw error
      await new Promise((resolve) => setTimeout(resolve, RETRY_MS[attempt] ?? RETRY_MS.at(-1)))
    }
  }
}
