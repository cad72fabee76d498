import { isRecord } from './reading'

/** `JSON.stringify` takes a few milliseconds for this many characters. */
const PIECE_LENGTH = 500_000

/** A text of megabytes in pieces, since joining them would block the event loop. Its JSON is one string. */
class TextPieces {
  constructor(readonly pieces: readonly string[]) {}

  toJSON(): string {
    return this.pieces.join('')
  }
}

/**
 * Joins the pieces of a text. A long text becomes an object that turns into a string only as JSON, so use this only in
 * answers that leave the process as JSON.
 */
export const joinedInJson = (pieces: readonly string[]): string => {
  const length = pieces.reduce((sum, piece) => sum + piece.length, 0)
  return length > PIECE_LENGTH ? (new TextPieces(pieces) as unknown as string) : pieces.join('')
}

/** Whether a record contains a text of megabytes, directly or in nested records. Lists are not searched. */
export const holdsLongText = (value: unknown): boolean => {
  if (typeof value === 'string') return value.length > PIECE_LENGTH
  return value instanceof TextPieces || (isRecord(value) && Object.values(value).some(holdsLongText))
}

/** The JSON of a record in pieces, so that a text of megabytes does not block the event loop. */
export function* jsonPieces(value: unknown): Generator<string> {
  if (!holdsLongText(value)) {
    yield JSON.stringify(value)
  } else if (typeof value === 'string' || value instanceof TextPieces) {
    yield '"'
    for (const piece of typeof value === 'string' ? cut(value) : value.pieces)
      yield JSON.stringify(piece).slice(1, -1)
    yield '"'
  } else {
    let before = '{'
    for (const [key, item] of Object.entries(value as object)) {
      if (item === undefined) continue
      yield `${before}${JSON.stringify(key)}:`
      yield* jsonPieces(item)
      before = ','
    }
    yield '}'
  }
}

function* cut(text: string): Generator<string> {
  for (let at = 0; at < text.length; at += PIECE_LENGTH) yield text.slice(at, at + PIECE_LENGTH)
}
