import { mkdir, open, rm, writeFile } from 'node:fs/promises'
import path from 'node:path'

const FREE_NAMES = 1000

/** Writes a file and returns its path. If the name is taken, adds the first free number. */
export const saveNew = async (folder: string, name: string, pieces: Uint8Array[]): Promise<string> => {
  await mkdir(folder, { recursive: true })
  const { name: stem, ext } = path.parse(name)
  for (let n = 1; n <= FREE_NAMES; n++) {
    const file = path.join(folder, n === 1 ? name : `${stem} (${n})${ext}`)
    const handle = await open(file, 'wx').catch((error: NodeJS.ErrnoException) => {
      if (error.code !== 'EEXIST') throw error
    })
    if (!handle) continue
    try {
      await writeFile(handle, pieces).finally(() => handle.close())
      return file
    } catch (error) {
      await rm(file, { force: true })
      throw error
    }
  }
  throw new Error('too many files of that name')
}
