import { stat } from 'node:fs/promises'
import { setTimeout as sleep } from 'node:timers/promises'

/** Whether the process that keeps appending to a file is alive. Its id would not tell: the dead keep it for a while. */
export const stillGrows = async (file: string): Promise<boolean> => {
  const { size } = await stat(file)
  await sleep(300)
  return (await stat(file)).size > size
}
