// Commands that start at the same time in the same folder prepare it one after the other, with a lock file.
import { mkdirSync, readFileSync, renameSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { root, say } from './run.mjs'

/**
 * A lock file is abandoned if nobody touched it for this long; its holder touches it six times in that time. The
 * process id alone is no proof, since the system reuses ids.
 */
const abandonedAfterMs = 60_000

/** @param {unknown} error @param {string} code */
const hasCode = (error, code) => error instanceof Error && 'code' in error && error.code === code

/** @param {string} turnFile @param {string} holder */
function isGone(turnFile, holder) {
  if (Date.now() - statSync(turnFile).mtimeMs > abandonedAfterMs) return true
  if (!holder) return false // the holder is just writing the file
  try {
    process.kill(Number(holder), 0)
    return false
  } catch (error) {
    return hasCode(error, 'ESRCH')
  }
}

/** @param {string} turnFile */
function removeIfAbandoned(turnFile) {
  const holder = readFileSync(turnFile, 'utf8')
  if (!isGone(turnFile, holder)) return
  // Rename before deleting: another process may have found the same file, deleted it, and taken the lock.
  const aside = `${turnFile}.${process.pid}`
  renameSync(turnFile, aside)
  if (readFileSync(aside, 'utf8') === holder) rmSync(aside)
  else renameSync(aside, turnFile)
}

/** @param {string} turnFile */
function acquireLock(turnFile) {
  try {
    writeFileSync(turnFile, String(process.pid), { flag: 'wx' })
    return true
  } catch (error) {
    if (!hasCode(error, 'EEXIST')) throw error
  }
  try {
    removeIfAbandoned(turnFile)
  } catch (error) {
    if (!hasCode(error, 'ENOENT')) throw error // otherwise the holder has just finished
  }
  return false
}

/** @param {() => Promise<void>} work */
export async function inTurn(work, turnFile = path.join(root, '.cache', 'preparing.lock')) {
  mkdirSync(path.dirname(turnFile), { recursive: true })
  for (let tries = 1; !acquireLock(turnFile); tries++) {
    if (tries === 5) say('Waiting for another start that is still preparing …')
    await sleep(200)
  }
  const heartbeat = setInterval(() => utimesSync(turnFile, new Date(), new Date()), abandonedAfterMs / 6)
  try {
    await work()
  } finally {
    clearInterval(heartbeat)
    rmSync(turnFile, { force: true })
  }
}
