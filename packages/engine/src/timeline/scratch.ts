import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'

/** Gives the work a folder of its own and removes it afterwards. */
export const withScratch = async <Result>(
  name: string,
  work: (dir: string) => Promise<Result>,
): Promise<Result> => {
  const dir = await mkdtemp(path.join(tmpdir(), name))
  try {
    return await work(dir)
  } finally {
    // A program that was stopped may still hold a file; the system clears its temporary folder in the end.
    await rm(dir, { recursive: true, force: true, maxRetries: 3 }).catch(() => {})
  }
}
