import { appendFileSync, statSync } from 'node:fs'

export const HANG_LOG_MAX = 1024 * 1024

/** Added to a line that was written while no window had the focus. */
export const BACKGROUND = ' (app in background)'

/** Appends the line unless the file has reached `max` bytes. */
export const appendCapped = (file: string, line: string, max = HANG_LOG_MAX): void => {
  try {
    if ((statSync(file, { throwIfNoEntry: false })?.size ?? 0) < max) appendFileSync(file, line)
  } catch {
    // There is nowhere else to note it.
  }
}

export const stamped = (message: string): string => `${new Date().toISOString()} ${message}\n`
