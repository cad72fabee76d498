// Cuts a stream of samples into pieces of speech that end at pauses. Speech is what is louder than the noise floor.
import { MEETING_SAMPLE_RATE } from '@pelmoria/contract'

const FRAME_SEC = 0.03
const PAUSE_SEC = 0.6
const MAX_PIECE_SEC = 12
/** A piece that gets too long is cut at the quietest frame within this time before its end. */
const SPLIT_SEARCH_SEC = 2
const MIN_SPEECH_SEC = 0.3
/** Silence that is kept before and after the speech. */
const PAD_SEC = 0.2

const SPEECH_RATIO = 3
const FLOOR_MIN = 0.006
/** How fast the noise floor adapts to a quieter frame, to a louder one, and to one of speech. */
const FLOOR_DOWN = 0.2
const FLOOR_UP = 0.05
const FLOOR_UP_IN_SPEECH = 0.0005

const framesIn = (seconds: number) => Math.round(seconds / FRAME_SEC)
const PAUSE = framesIn(PAUSE_SEC)
const MAX_PIECE = framesIn(MAX_PIECE_SEC)
const SPLIT_SEARCH = framesIn(SPLIT_SEARCH_SEC)
const MIN_SPEECH = framesIn(MIN_SPEECH_SEC)
const PAD = framesIn(PAD_SEC)

/** `start` and `end` are in seconds since the first sample. */
export interface SpeechPiece {
  start: number
  end: number
  samples: Float32Array
}

interface SpeechSegmenter {
  /** Returns the pieces that these samples complete. */
  push(samples: Float32Array): SpeechPiece[]
  /** Returns the unfinished piece, if it has enough speech. */
  flush(): SpeechPiece | null
}

interface Frame {
  level: number
  samples: Float32Array
}

interface OpenPiece {
  /** The index of the piece's first frame in `window`. */
  first: number
  speechFrames: number
  quietFrames: number
}

export const createSpeechSegmenter = ({ rate = MEETING_SAMPLE_RATE } = {}): SpeechSegmenter => {
  const frameLength = Math.max(1, Math.round(FRAME_SEC * rate))
  const window: Frame[] = []
  /** How many frames were dropped from the start of `window`. */
  let droppedFrames = 0
  const nextFrame = new Float32Array(frameLength)
  let filled = 0
  let noiseFloor: number | null = null
  let open: OpenPiece | null = null

  const isSpeech = (level: number) =>
    noiseFloor !== null && level > Math.max(FLOOR_MIN, noiseFloor * SPEECH_RATIO)

  const updateFloor = (level: number, speech: boolean) => {
    noiseFloor ??= level
    noiseFloor +=
      (level - noiseFloor) * (level < noiseFloor ? FLOOR_DOWN : speech ? FLOOR_UP_IN_SPEECH : FLOOR_UP)
  }

  const dropBefore = (index: number) => {
    droppedFrames += window.splice(0, Math.max(0, index)).length
  }

  /** Ends the piece before frame `to`, and removes its frames from `window`, except the last `keep`. */
  const cut = ({ first, speechFrames }: OpenPiece, to: number, keep: number): SpeechPiece | null => {
    const [start, end] = [
      ((droppedFrames + first) * frameLength) / rate,
      ((droppedFrames + to) * frameLength) / rate,
    ]
    const taken = window.slice(first, to)
    dropBefore(to - keep)
    open = null
    if (speechFrames < MIN_SPEECH) return null
    const samples = new Float32Array(taken.length * frameLength)
    for (const [index, frame] of taken.entries()) samples.set(frame.samples, index * frameLength)
    return { start, end, samples }
  }

  /**
   * Cuts a piece that has become too long at the quietest frame near its end. The frames after the cut begin the next
   * piece.
   */
  const cutAtQuietest = (piece: OpenPiece): SpeechPiece | null => {
    const from = Math.max(piece.first + 1, window.length - 1 - SPLIT_SEARCH)
    const levels = window.slice(from).map(({ level }) => level)
    const lowest = Math.min(...levels)
    const quietest = levels.at(-1) === lowest ? levels.length - 1 : levels.indexOf(lowest)
    const speechAfterCut = levels.slice(quietest + 1).filter(isSpeech).length
    const finished = cut(
      { ...piece, speechFrames: piece.speechFrames - speechAfterCut },
      from + quietest + 1,
      0,
    )
    if (window.length > 0) open = { first: 0, speechFrames: speechAfterCut, quietFrames: 0 }
    return finished
  }

  const addFrame = (samples: Float32Array): SpeechPiece | null => {
    const level = Math.sqrt(samples.reduce((sum, sample) => sum + sample * sample, 0) / frameLength)
    const speech = isSpeech(level)
    updateFloor(level, speech)
    const count = window.push({ level, samples })

    if (!open) {
      if (speech) open = { first: Math.max(0, count - 1 - PAD), speechFrames: 1, quietFrames: 0 }
      else dropBefore(count - PAD)
      return null
    }
    if (speech) open.speechFrames++
    open.quietFrames = speech ? 0 : open.quietFrames + 1
    if (open.quietFrames >= PAUSE) return cut(open, count - open.quietFrames + PAD, PAD)
    return count - open.first >= MAX_PIECE ? cutAtQuietest(open) : null
  }

  return {
    push(samples) {
      const pieces: SpeechPiece[] = []
      for (const sample of samples) {
        // A single NaN would make the noise floor NaN for good.
        nextFrame[filled++] = Number.isFinite(sample) ? sample : 0
        if (filled < frameLength) continue
        filled = 0
        const piece = addFrame(nextFrame.slice())
        if (piece) pieces.push(piece)
      }
      return pieces
    },
    flush: () => open && cut(open, window.length, 0),
  }
}
