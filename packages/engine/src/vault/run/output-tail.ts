import type { Readable } from 'node:stream'
import type { SecretScanner } from '../scan/secret-scanner'
import { StreamRedactor } from '../scan/stream-redactor'

const RUN_TAIL = 64 * 1024

/** Keeps the end of a program's output, with secrets hidden. Call the returned function after the run to get it. */
export const outputTail = (stream: Readable | null | undefined, scanner: SecretScanner) => {
  const redactor = new StreamRedactor(scanner)
  // Two buffers that replace each other. Cutting a single text after every chunk would copy it each time.
  let older = ''
  let newer = ''
  const append = (text: string) => {
    newer += text
    if (newer.length < RUN_TAIL) return
    older = newer
    newer = ''
  }
  stream?.setEncoding('utf8').on('data', (chunk: string) => append(redactor.push(chunk)))
  stream?.on('error', () => {}) // the stream closes after an error
  return (): { text: string; redacted: number } => {
    stream?.destroy()
    append(redactor.end())
    return { text: (older + newer).slice(-RUN_TAIL), redacted: redactor.redacted }
  }
}
