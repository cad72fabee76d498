import { renameSync, rmSync, writeFileSync } from 'node:fs'

/** Creates or replaces a small file that only the person may read. A reader finds the old text or the new one. */
export const writeWhole = (file: string, text: string): void => {
  const fresh = `${file}.tmp`
  rmSync(fresh, { force: true }) // a leftover would keep its access rights
  writeFileSync(fresh, text, { mode: 0o600, flush: true })
  renameSync(fresh, file)
}
