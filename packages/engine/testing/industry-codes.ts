import { copyFileSync, existsSync, mkdirSync } from 'node:fs'
import path from 'node:path'

/** The tax service's table is not ours to keep in the repository; a copy may lie beside it. */
const COPY = path.resolve('../shared/data/industry-codes-2025.csv')

export const HAS_PUBLISHED_TABLE = existsSync(COPY)

/** Where the engine looks for the table, with its folder made. */
export const industryFileIn = (dataDir: string): string => {
  mkdirSync(path.join(dataDir, 'tax'), { recursive: true })
  return path.join(dataDir, 'tax', 'industry-codes.csv')
}

export const addPublishedTable = (dataDir: string): void => copyFileSync(COPY, industryFileIn(dataDir))
