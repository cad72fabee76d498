import { freeBytes } from '../local/free-bytes'
import { RUN_COPY } from './texts'

/** More than the results of most nodes need. */
const ROOM_BYTES = 64 * 2 ** 20

/** Fails where a result could not be stored: it would be paid for and lost. */
export const checkRoom = async (cwd: string): Promise<void> => {
  const free = await freeBytes(cwd)
  if (free !== null && free < ROOM_BYTES) throw new Error(RUN_COPY.noRoom)
}
