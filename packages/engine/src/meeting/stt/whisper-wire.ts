// The requests and replies of the speech-to-text script.

const LANGUAGE = 'ko'
const BEAM = 5

export interface WhisperRequest {
  /** A WAV file to transcribe whole, in place of `pcm`. */
  wav?: string
  /** At 16000 Hz. */
  pcm?: Float32Array
  /** Where the audio starts in the recording. */
  offsetSec: number
  words: boolean
}

/** `text` begins with the space before the word. */
export type Word = [start: number, end: number, text: string]

export interface WhisperSegment {
  start: number
  end: number
  text: string
  words?: Word[]
}

const encodePcm = (samples: Float32Array = new Float32Array()): string => {
  const bytes = Buffer.alloc(samples.length * 2)
  const view = new DataView(bytes.buffer, bytes.byteOffset)
  samples.forEach((sample, index) => {
    const clamped = Math.max(-1, Math.min(1, sample))
    view.setInt16(index * 2, Math.round(clamped * (clamped < 0 ? 32768 : 32767)), true)
  })
  return bytes.toString('base64')
}

/** `condition` is Whisper's "condition_on_previous_text". */
export const requestOf = (id: number, { wav, pcm, offsetSec, words }: WhisperRequest) => {
  const audio = wav === undefined ? { pcm: encodePcm(pcm) } : { wav }
  const settings = { language: LANGUAGE, beam: BEAM, vad: true, condition: false }
  return { id, ...audio, offset: offsetSec, ...settings, words }
}

const isTimedText = (start: unknown, end: unknown, text: unknown): boolean =>
  typeof start === 'number' && typeof end === 'number' && typeof text === 'string'

const isWord = (word: unknown): word is Word => Array.isArray(word) && isTimedText(word[0], word[1], word[2])

export const readSegments = (items: unknown[]): WhisperSegment[] =>
  items.flatMap((item) => {
    const { start, end, text, words } = Object(item)
    if (!isTimedText(start, end, text)) return []
    return { start, end, text, ...(Array.isArray(words) && { words: words.filter(isWord) }) }
  })
