import path from 'node:path'

/**
 * A path as it can be compared. macOS takes the two ways to write a Korean letter for the same: the Finder names folders
 * in one, and agents write the other.
 */
export const composed = (file: string, platform = process.platform): string =>
  platform === 'darwin' ? file.normalize('NFC') : file

/** Whether a path is the folder or lies in it, by its letters alone. The rules are those of this system unless given. */
export const isWithin = (
  folder: string,
  file: string,
  { relative, isAbsolute, sep }: Pick<typeof path, 'relative' | 'isAbsolute' | 'sep'> = path,
): boolean => {
  const way = relative(composed(folder), composed(file))
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way)
}
