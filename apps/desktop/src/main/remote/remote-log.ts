import { appendFileSync, mkdirSync, renameSync, statSync } from 'node:fs'
import path from 'node:path'

export const consoleLog = (line: string): void => console.warn(`[remote] ${line}`)

/**
 * Logs to the console and to a file. A full file is renamed to end in ".1", and replaces the previous one. Never
 * throws.
 */
export const remoteFileLog =
  (file: string, maxBytes = 1024 * 1024) =>
  (line: string): void => {
    consoleLog(line)
    try {
      mkdirSync(path.dirname(file), { recursive: true })
      if ((statSync(file, { throwIfNoEntry: false })?.size ?? 0) >= maxBytes) renameSync(file, `${file}.1`)
      appendFileSync(file, `${new Date().toISOString()} ${line.replace(/[\r\n]+/g, ' ')}\n`)
    } catch {
      // The file cannot be written, but the line is on the console.
    }
  }
