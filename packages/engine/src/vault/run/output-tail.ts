import type { Readable } from 'node:stream'
import type { SecretScanner } from '../scan/secret-scanner'
import { StreamRedactor } from '../scan/stream-redactor'

const RUN_TAIL = 64 * 1024

/** Keeps the end of a program's output, with every value hidden. The returned function gives it after the run. */
export const outputTail = (stream: Readable | null, scanner: SecretScanner) => {
  const redactor = new StreamRedactor(scanner)
  let tail = ''
  const keep = (text: string) => {
    tail = (tail + text).slice(-RUN_TAIL)
  }
  stream?.setEncoding('utf8').on('data', (chunk: string) => keep(redactor.push(chunk)))
  stream?.on('error', () => {}) // The stream closes after it.
  return (): { text: string; redacted: number } => {
    stream?.destroy()
    keep(redactor.end())
    return { text: tail, redacted: redactor.redacted }
  }
}
