/** Samples per second of every stored recording. */
export const MEETING_SAMPLE_RATE = 16_000
/** A sample of 1 as a 16-bit integer, in the stored file and in a device's pieces. */
export const PCM16_SCALE = 32_767
/** A recording ends by itself at this length. */
export const MAX_MEETING_SEC = 7200
export const MAX_SPEAKER_HINT = 32
export const MAX_NOTES = 500
export const MAX_NOTE_CHARS = 2000
export const MAX_QUESTION_CHARS = 2000
/** Of a voice profile's name. */
export const MAX_NAME_LENGTH = 40
/** The speech-to-text environment's entry in the list of models. */
export const STT_ENV_ID = 'meeting-stt-env'
export const STT_ENV_BYTES = 250_000_000
