import { readFileSync } from 'node:fs'

/** What a JSON file holds; undefined when it is missing, cannot be read or does not parse. */
export const readJson = (file: string): unknown => {
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch {
    return undefined
  }
}
