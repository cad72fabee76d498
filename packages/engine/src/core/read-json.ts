import { readFileSync } from 'node:fs'

/** The value of a JSON file; undefined if the file is missing, unreadable or invalid. */
export const readJson = (file: string): unknown => {
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch {
    return undefined
  }
}
