import { readFile, stat } from 'node:fs/promises'

/** What a file says; nothing where the program cannot read it either. A pipe in its place would never end. */
export const textOf = async (file: string): Promise<string> => {
  try {
    return (await stat(file)).isFile() ? await readFile(file, 'utf8') : ''
  } catch {
    return ''
  }
}
