/**
 * Work on at most about this many characters per turn of the event loop: encoding, encrypting or parsing them takes a
 * few milliseconds.
 */
export const CHARS_PER_TURN = 200_000
