import { existsSync } from 'node:fs'
import path from 'node:path'

/** The folder and all its parents, the nearest first. */
export const foldersUp = (folder: string): string[] => {
  const parent = path.dirname(folder)
  return parent === folder ? [folder] : [folder, ...foldersUp(parent)]
}

/** The root of the git checkout that contains the folder. Found without running git. */
export const checkoutOf = (folder: string): string | undefined =>
  foldersUp(folder).find((one) => existsSync(path.join(one, '.git')))
