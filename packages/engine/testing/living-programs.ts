import { readdir, readFile } from 'node:fs/promises'

/** The number of running processes whose environment contains this folder's path. Works only on Linux. */
export const countLivingPrograms = async (folder: string): Promise<number> => {
  const ids = (await readdir('/proc')).filter((name) => /^\d+$/.test(name))
  const read = (id: string) => readFile(`/proc/${id}/environ`, 'latin1').catch(() => '')
  return (await Promise.all(ids.map(read))).filter((environment) => environment.includes(folder)).length
}
