import type { ChildProcess } from 'node:child_process'

interface Output {
  stdout: string
  stderr: string
  /** Both, in the order in which they came. */
  output: string
}

/**
 * Gathers what a child writes, and only its end where `keep` says how many characters of it. Decoded as a stream: a
 * letter may be split between two chunks.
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
