import type { Readable } from 'node:stream'

/**
 * Calls back for each line of a stream. Resolves when the stream has ended. Node's `readline` is not used, because it
 * also splits lines at characters that may occur within JSON text. A line longer than `maxLength` characters destroys
 * the stream with an error.
 */
export const readLines = (
  stream: Readable,
  onLine: (line: string) => void,
  maxLength = Number.POSITIVE_INFINITY,
): Promise<void> =>
  new Promise((resolve) => {
    let unfinished = ''
    let afterReturn = false // a "\r\n" may be split between two chunks
    stream.setEncoding('utf8').on('data', (chunk: string) => {
      const text = afterReturn && chunk.startsWith('\n') ? chunk.slice(1) : chunk
      afterReturn = chunk.endsWith('\r')
      const lines = text.split(/\r\n|\n|\r/)
      lines[0] = unfinished + lines[0]
      unfinished = lines.pop() ?? ''
      for (const line of lines) onLine(line)
      if (unfinished.length > maxLength) stream.destroy(new Error('The line is too long'))
    })
    stream.once('end', () => {
      if (unfinished) onLine(unfinished)
    })
    stream.on('error', () => {}) // the stream closes after an error
    stream.once('close', resolve)
  })
