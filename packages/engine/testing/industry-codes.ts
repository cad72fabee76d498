import { copyFileSync, existsSync, mkdirSync } from 'node:fs'
import path from 'node:path'

/** The tax service's table may not be published in this repository. A copy may lie beside the repository's folder. */
const COPY = path.resolve('../shared/data/industry-codes-2025.csv')

export const HAS_PUBLISHED_TABLE = existsSync(COPY)

/** The path where the engine looks for the table. Creates its folder. */
export const industryFileIn = (dataDir: string): string => {
  mkdirSync(path.join(dataDir, 'tax'), { recursive: true })
  return path.join(dataDir, 'tax', 'industry-codes.csv')
}

export const addPublishedTable = (dataDir: string): void => copyFileSync(COPY, industryFileIn(dataDir))
