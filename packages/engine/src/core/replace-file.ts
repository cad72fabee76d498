import { realpathSync, statSync } from 'node:fs'
import { writeFileDurableSync } from './write-durable'

/** A durable write of a file that exists. It keeps its access rights, and a link stays a link. */
export const replaceFile = (file: string, text: string): void => {
  const target = realpathSync(file)
  writeFileDurableSync(target, text, statSync(target).mode & 0o777)
}
