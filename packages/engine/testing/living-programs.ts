import { readdir, readFile } from 'node:fs/promises'

/** How many programs are alive whose environment names this folder. Only Linux tells. */
export const livingPrograms = async (folder: string): Promise<number> => {
  const ids = (await readdir('/proc')).filter((name) => /^\d+$/.test(name))
  const read = (id: string) => readFile(`/proc/${id}/environ`, 'latin1').catch(() => '')
  return (await Promise.all(ids.map(read))).filter((environment) => environment.includes(folder)).length
}
