import { randomUUID } from 'node:crypto'
import { Settings } from '../core'
import { openDataFolder } from './data-folder'

/** This PC's permanent id. It is created on the first start. */
export const pcIdFor = (dataDir: string): string => {
  const db = openDataFolder(dataDir)
  try {
    const settings = new Settings(db)
    const known = settings.get('pc_id')
    if (known !== undefined) return known
    const id = randomUUID()
    settings.set('pc_id', id)
    return id
  } finally {
    db.close()
  }
}
