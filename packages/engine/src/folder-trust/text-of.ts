import { readFile, stat } from 'node:fs/promises'

/** The text of a file; empty if it is missing or unreadable. Does not open a pipe, since reading it would never end. */
export const textOf = async (file: string): Promise<string> => {
  try {
    return (await stat(file)).isFile() ? await readFile(file, 'utf8') : ''
  } catch {
    return ''
  }
}
