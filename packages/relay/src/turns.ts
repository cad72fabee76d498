/** Encoding, encrypting or parsing this many characters takes a few milliseconds. */
export const CHARS_PER_TURN = 200_000
