import { realpathSync, statSync } from 'node:fs'
import { writeFileDurableSync } from './write-durable'

/** Writes an existing file durably. Keeps its permissions. If the file is a link, writes to its target. */
export const replaceFile = (file: string, text: string): void => {
  const target = realpathSync(file)
  writeFileDurableSync(target, text, statSync(target).mode & 0o777)
}
