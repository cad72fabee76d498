import type { Readable } from 'node:stream'
import type { SecretScanner } from '../scan/secret-scanner'
import { StreamRedactor } from '../scan/stream-redactor'

const RUN_TAIL = 64 * 1024

/** Keeps the end of a program's output, with every value hidden. The returned function gives it after the run. */
export const outputTail = (stream: Readable | null | undefined, scanner: SecretScanner) => {
  const redactor = new StreamRedactor(scanner)
  // Two halves that take turns, since cutting one text after every chunk would copy it each time.
  let older = ''
  let newer = ''
  const keep = (text: string) => {
    newer += text
    if (newer.length < RUN_TAIL) return
    older = newer
    newer = ''
  }
  stream?.setEncoding('utf8').on('data', (chunk: string) => keep(redactor.push(chunk)))
  stream?.on('error', () => {}) // The stream closes after it.
  return (): { text: string; redacted: number } => {
    stream?.destroy()
    keep(redactor.end())
    return { text: (older + newer).slice(-RUN_TAIL), redacted: redactor.redacted }
  }
}
