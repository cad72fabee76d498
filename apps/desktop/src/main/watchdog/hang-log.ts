import { appendFileSync, statSync } from 'node:fs'

export const HANG_LOG_MAX = 1024 * 1024

/** Appended to a line when no window had the focus. */
export const BACKGROUND = ' (app in background)'

/** Appends the line unless the file has already reached `max` bytes. */
export const appendCapped = (file: string, line: string, max = HANG_LOG_MAX): void => {
  try {
    if ((statSync(file, { throwIfNoEntry: false })?.size ?? 0) < max) appendFileSync(file, line)
  } catch {
    // There is no other place to log this.
  }
}

export const withTime = (message: string): string => `${new Date().toISOString()} ${message}\n`
