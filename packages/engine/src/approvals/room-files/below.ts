import path from 'node:path'

/** The way from a folder to a file somewhere in it; null for a file elsewhere, and for the folder itself. */
export const wayBelow = (folder: string, file: string): string | null => {
  const way = path.relative(folder, file)
  const leaves = way === '' || way === '..' || way.startsWith(`..${path.sep}`) || path.isAbsolute(way)
  return leaves ? null : way
}

export const isHidden = (way: string): boolean => way.split(path.sep).some((part) => part.startsWith('.'))
