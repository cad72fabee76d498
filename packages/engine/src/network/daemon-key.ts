import { createHmac } from 'node:crypto'
import { closeSync, constants, fstatSync, openSync, readFileSync } from 'node:fs'
import path from 'node:path'
import { accessError, ownerError } from './own-files'

const PROOF_CONTEXT = 'pelmoria-network daemon proof v1\n'

/** Reads the key in the daemon's home folder. The daemon uses it to prove that it is the person's own. */
export const readDaemonKey = (home: string): Buffer => {
  const file = path.join(home, 'ipc.key')
  const text = (process.platform === 'win32' ? readFileSync(file, 'utf8') : readPrivateFile(file)).trim()
  if (!/^[0-9a-f]{64}$/.test(text)) throw new Error(`${file} is not a daemon key`)
  return Buffer.from(text, 'hex')
}

/** Reads a file that only its owner can access. Checks the opened file, so that it cannot be replaced in between. */
const readPrivateFile = (file: string): string => {
  const opened = openSync(file, constants.O_RDONLY | constants.O_NOFOLLOW)
  try {
    const stats = fstatSync(opened)
    const why = stats.isFile()
      ? (ownerError(file, stats, process.getuid?.() ?? stats.uid) ?? accessError(file, stats))
      : `${file} is not a file`
    if (why !== null) throw new Error(why)
    return readFileSync(opened, 'utf8')
  } finally {
    closeSync(opened)
  }
}

/** The answer to a nonce that only a program with the key can compute. */
export const daemonProof = (key: Buffer, nonce: string): string =>
  createHmac('sha256', key)
    .update(PROOF_CONTEXT + nonce)
    .digest('hex')
