import { ReadableStream as NodeStream } from 'node:stream/web'

/** Turns chunks into a body for a request or response. TypeScript's types for web pages lack `ReadableStream.from`. */
export const streamOf = (
  pieces: Iterable<Uint8Array> | AsyncIterable<Uint8Array>,
): ReadableStream<Uint8Array<ArrayBuffer>> =>
  NodeStream.from(pieces) as ReadableStream<Uint8Array<ArrayBuffer>>
