/** Sample rate of every stored recording, in Hz. */
export const MEETING_SAMPLE_RATE = 16_000
/** The factor that converts float samples to 16-bit integers, in the stored file and in a device's chunks. */
export const PCM16_SCALE = 32_767
/** A recording stops by itself at this length. */
export const MAX_MEETING_SEC = 7200
export const MAX_SPEAKER_HINT = 32
export const MAX_NOTES = 500
export const MAX_NOTE_CHARS = 2000
export const MAX_QUESTION_CHARS = 2000
/** Maximum length of a voice profile's name. */
export const MAX_NAME_LENGTH = 40
/** The speech-to-text environment appears in the list of models under this id. */
export const STT_ENV_ID = 'meeting-stt-env'
export const STT_ENV_BYTES = 250_000_000
