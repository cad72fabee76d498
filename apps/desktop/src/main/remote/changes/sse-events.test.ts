/*
 * Feeds the UTF-8 bytes of each text to `sseEvents` and compares everything it yields with the
 * expected list. Events are collected until the body closes, so an event that is dropped or sent
 * twice also fails the comparison.
 */
import { expect, test } from 'vitest'
import { type ServerSentEvent, sseEvents } from './sse-events'

const message = (data: string) => ({ event: 'message', data })

test.each([
  ['data: a\r\ndata:  b\r\n\r\n', [message('a\n b')]],
  ['\uFEFFevent: change\rdata:한글\r\r: comment\n', [{ event: 'change', data: '한글' }]],
  ['event: forgotten\n\nid: 1\ndata\n\n', [message('')]],
  ['retry: 250\nretry: 5s\ndata: never closed\n', [{ retry: 250 }]],
])('%j reads the same whole and byte by byte', async (text, expected) => {
  const bytes = Buffer.from(text)
  // Single bytes split the CR LF pairs, the BOM and the Hangul letters between reads, so this pass
  // fails if the parser forgets anything between two chunks.
  for (const chunks of [[bytes], [...bytes].map((byte) => Uint8Array.of(byte))]) {
    const body = new ReadableStream<Uint8Array>({
      start(controller) {
        for (const chunk of chunks) controller.enqueue(chunk)
        controller.close()
      },
    })
    const events: ServerSentEvent[] = []
    for await (const event of sseEvents(body, () => {})) events.push(event)
    expect(events).toEqual(expected)
  }
})
