import type { ChildProcess } from 'node:child_process'

interface Output {
  stdout: string
  stderr: string
  /** Both streams together, in the order in which their text arrived. */
  output: string
}

/**
 * Collects the output of a child. With `keep`, only its last `keep` characters. Decodes it as a stream, since a
 * character may be split between two chunks.
 */
export const collectOutput = (child: ChildProcess | undefined, keep = Number.POSITIVE_INFINITY): Output => {
  const texts = { stdout: '', stderr: '', output: '' }
  for (const name of ['stdout', 'stderr'] as const) {
    child?.[name]?.setEncoding('utf8').on('data', (text: string) => {
      for (const kept of [name, 'output'] as const) texts[kept] = (texts[kept] + text).slice(-keep)
    })
  }
  return texts
}
