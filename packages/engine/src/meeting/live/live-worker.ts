/*
 * Wraps a Whisper child process as the worker of a live transcription. Each posted batch becomes
 * one transcription call, and its text or error comes back to the listener under the batch's id.
 * Closing kills the process and silences whatever it still reports.
 */
import { errorText } from '../../core'
import { pieceText } from '../stt/spoken-text'
import { type WhisperOptions, WhisperProcess } from '../stt/whisper-process'

export type ToLiveWorker =
  { type: 'decode'; id: number; samples: Float32Array; offsetSec: number } | { type: 'close' }

/** An error without an id means that the child has ended. */
export type FromLiveWorker =
  { type: 'decoded'; id: number; text: string } | { type: 'error'; id: number | null; error: string }

export interface LiveWorker {
  post(message: ToLiveWorker): void
  onMessage(listener: (message: FromLiveWorker) => void): void
  /** Resolves when the worker's child process has ended. */
  exited?: Promise<unknown>
}

export const startWhisperLiveWorker = (options: WhisperOptions): LiveWorker => {
  const whisper = new WhisperProcess(options)
  // There is one listener: a later one replaces it, and messages sent before the first is set are
  // lost.
  let listener: ((message: FromLiveWorker) => void) | undefined
  let closed = false
  const send = (message: FromLiveWorker): void => {
    if (!closed) listener?.(message)
  }
  whisper.onExit((error) => send({ type: 'error', id: null, error: error.message }))

  return {
    exited: new Promise((resolve) => whisper.onExit(resolve)),
    onMessage(given) {
      listener = given
    },
    post(message) {
      if (closed) return
      if (message.type === 'close') {
        // Set before the kill, so that the exit it causes does not reach the listener as a
        // failure.
        closed = true
        void whisper.kill()
        return
      }
      const { id, samples, offsetSec } = message
      whisper.transcribe({ pcm: samples, offsetSec, words: false }).then(
        (segments) => send({ type: 'decoded', id, text: pieceText(segments.map(({ text }) => text)) }),
        (error) => send({ type: 'error', id, error: errorText(error) }),
      )
    },
  }
}
