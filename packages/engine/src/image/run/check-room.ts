import { freeBytes } from '../local/free-bytes'
import { RUN_COPY } from './texts'

/** The free space that a node needs to start. It is enough for the results of most nodes. */
const MIN_FREE_BYTES = 64 * 2 ** 20

/** Throws when the disk is nearly full: a result would be paid for and lost. */
export const checkDiskSpace = async (cwd: string): Promise<void> => {
  const free = await freeBytes(cwd)
  if (free !== null && free < MIN_FREE_BYTES) throw new Error(RUN_COPY.noRoom)
}
