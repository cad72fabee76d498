import { mkdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'

const OPENER = `#!/bin/sh\nexec '${process.execPath}' -e 'fetch(process.argv[1])' "$1"\n`

/**
 * Creates a folder for the PATH. Its "browser" loads a sign-in address and follows the redirect back to the
 * application.
 */
export const followingBrowser = (folder: string): string => {
  const bin = path.join(folder, 'bin')
  mkdirSync(bin)
  writeFileSync(path.join(bin, 'xdg-open'), OPENER, { mode: 0o700 })
  return bin
}
