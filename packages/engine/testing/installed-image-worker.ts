import { mkdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { envPython } from '../src/python-env'

/** Makes a data folder look as if the picture runtime were installed. Its process never starts. */
export const writeInstalledImageWorker = (dataDir: string): void => {
  const root = path.join(dataDir, 'image-worker')
  const python = envPython(root)
  mkdirSync(path.dirname(python), { recursive: true })
  writeFileSync(python, '')
  writeFileSync(path.join(root, 'installed.json'), '{"device":"cuda","gpu":"RTX"}')
}
