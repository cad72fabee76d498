import { type Dirent, readdirSync } from 'node:fs'

/** Empty for a folder that is missing or cannot be read. */
export const entriesOf = (dir: string): Dirent[] => {
  try {
    return readdirSync(dir, { withFileTypes: true })
  } catch {
    return []
  }
}
