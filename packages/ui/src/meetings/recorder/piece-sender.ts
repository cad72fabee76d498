import type { EngineClient } from '@pelmoria/contract'
import { createDownsampler } from '../audio/downsampler'
import { appendAudio, sendDevicePiece } from '../audio/pieces'

/**
 * Sends the audio of one meeting in pieces, from the PC's own page or from a paired device. The caller awaits each
 * piece.
 */
export const createPieceSender = (id: string, client: EngineClient, device: boolean) => {
  const downsample = createDownsampler()
  let seq = 0
  return (samples: Float32Array, rate: number): Promise<void> =>
    device
      ? sendDevicePiece(client, { id, ...downsample(samples, rate), seq: ++seq })
      : appendAudio(id, samples, rate, client)
}
