export type ServerSentEvent = { event: string; data: string } | { retry: number }

/** A CR at the end of the text is not a line end yet: an LF may follow in the next chunk. */
const LINE_END = /\r\n|\r(?!$)|\n/

async function* linesOf(body: ReadableStream<Uint8Array>, onBytes: () => void, signal?: AbortSignal) {
  const reader = body.getReader()
  const cancel = () => void reader.cancel().catch(() => {}) // a failed body has already rejected the reads
  const decoder = new TextDecoder()
  let rest = ''
  signal?.addEventListener('abort', cancel)
  try {
    while (!signal?.aborted) {
      const { done, value } = await reader.read()
      if (done) return
      onBytes()
      const lines = (rest + decoder.decode(value, { stream: true })).split(LINE_END)
      rest = lines.pop() ?? ''
      yield* lines
    }
  } finally {
    signal?.removeEventListener('abort', cancel)
    cancel()
  }
}

/** Parses the server-sent events of a response body. An event without a closing empty line is dropped. */
export async function* sseEvents(
  body: ReadableStream<Uint8Array>,
  onBytes: () => void,
  signal?: AbortSignal,
): AsyncGenerator<ServerSentEvent> {
  let event = ''
  let data: string[] = []
  for await (const line of linesOf(body, onBytes, signal)) {
    if (line === '') {
      if (data.length > 0) yield { event: event || 'message', data: data.join('\n') }
      event = ''
      data = []
      continue
    }
    const [, field, value = ''] = /^([^:]*):? ?(.*)$/s.exec(line) ?? []
    if (field === 'event') event = value
    if (field === 'data') data.push(value)
    if (field === 'retry' && /^\d+$/.test(value)) yield { retry: Number(value) }
  }
}
