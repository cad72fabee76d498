import { stat } from 'node:fs/promises'
import { setTimeout as sleep } from 'node:timers/promises'

/**
 * Whether the process that keeps appending to a file is still running. Its process id is not reliable, since an ended
 * process can keep its id for a while.
 */
export const stillGrows = async (file: string): Promise<boolean> => {
  const { size } = await stat(file)
  await sleep(300)
  return (await stat(file)).size > size
}
