import { ReadableStream as NodeStream } from 'node:stream/web'

/** A body for a request or an answer, from its pieces. The types of a page's own streams know no such way. */
export const streamOf = (
  pieces: Iterable<Uint8Array> | AsyncIterable<Uint8Array>,
): ReadableStream<Uint8Array<ArrayBuffer>> =>
  NodeStream.from(pieces) as ReadableStream<Uint8Array<ArrayBuffer>>
