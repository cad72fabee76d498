// Remembers in a file which version is being installed, so that the next start can check whether that worked.
import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { fields, text } from '@pelmoria/contract'
import { readJson } from '@pelmoria/engine/basics'

/** Stores which version is being installed. If storing fails, the installation goes on. */
export const installAttempt = (file: string, log: (message: string) => void) => ({
  /** The version that was being installed; undefined if there was none. */
  read: (): string | undefined => text(fields(readJson(file)).version),

  save(version: string, at: number): void {
    try {
      mkdirSync(path.dirname(file), { recursive: true })
      writeFileSync(file, JSON.stringify({ version, at: new Date(at).toISOString() }))
    } catch (error) {
      log(`could not note the install attempt: ${error}`)
    }
  },

  clear(): void {
    try {
      rmSync(file)
    } catch (error) {
      log(`could not clear the install attempt: ${error}`)
    }
  },
})
