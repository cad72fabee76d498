import { mkdir, truncate, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { LOCAL_MODELS } from '@pelmoria/engine'

/**
 * Creates the weights of a picture model, as if downloaded. The files have the real sizes but are sparse, so they need
 * no disk space. Our stand-in for the library that loads them accepts that.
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
