import type { ChildProcess } from 'node:child_process'

/** Gathers what a child writes. Decoded as a stream: a letter may be split between two chunks. */
export const collectOutput = (child: ChildProcess): { stdout: string; stderr: string } => {
  const output = { stdout: '', stderr: '' }
  for (const name of ['stdout', 'stderr'] as const) {
    child[name]?.setEncoding('utf8').on('data', (text: string) => {
      output[name] += text
    })
  }
  return output
}
