import {
  closeSync,
  fchmodSync,
  fsyncSync,
  openSync,
  realpathSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'

/**
 * Replaces what a file holds, all at once: whoever reads it finds the old text or the new one, also after a crash.
 * The file keeps its access rights, and a link stays a link.
 */
export const replaceFile = (file: string, text: string): void => {
  const target = realpathSync(file)
  const fresh = `${target}.pelmoria-${process.pid}.tmp`
  try {
    rmSync(fresh, { force: true }) // a repository could bring a link of this name
    const handle = openSync(fresh, 'wx', 0o600)
    try {
      fchmodSync(handle, statSync(target).mode)
      writeFileSync(handle, text)
      fsyncSync(handle)
    } finally {
      closeSync(handle)
    }
    renameSync(fresh, target)
  } catch (error) {
    rmSync(fresh, { force: true })
    throw error
  }
}
