import { mkdir, truncate, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { LOCAL_MODELS } from '@pelmoria/engine'

/**
 * The weights of a picture model, as after their download. The files have the sizes of the real ones, but are holes,
 * which take no disk space; our stand-in for the library that reads them does not mind.
 */
export const writeLocalModel = async (dataDir: string, id: string): Promise<void> => {
  const model = LOCAL_MODELS.find((one) => one.id === id)
  if (!model) throw new Error(`unknown model ${id}`)
  const folder = path.join(dataDir, 'image-models', model.dir)
  for (const [name, size] of model.files) {
    const file = path.join(folder, name)
    await mkdir(path.dirname(file), { recursive: true })
    await writeFile(file, '')
    await truncate(file, size)
  }
  await writeFile(path.join(folder, '.pelmoria-weights.json'), JSON.stringify({ repo: model.repo, at: 0 }))
}
