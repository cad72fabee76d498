import { existsSync } from 'node:fs'
import { chmod, copyFile, mkdir, readFile, rename, rm, stat } from 'node:fs/promises'
import path from 'node:path'
import { runProcess, spawnProcess } from '@pelmoria/engine/basics'

const STOP_LIMIT_MS = 30_000

interface InstallOptions {
  destination: string
  env: NodeJS.ProcessEnv
  platform: NodeJS.Platform
  restart?(program: string): Promise<void>
}

/**
 * Installs or updates our copy of the daemon program. Returns its path, or null if there is none. A running daemon is
 * restarted with the new copy, in the background.
 */
export const installManagedBinary = async (
  shipped: string | undefined,
  { destination, env, platform, restart = restartDaemon }: InstallOptions,
): Promise<string | null> => {
  const source = env.PELMORIA_NETWORK_DEV_BIN?.trim() || shipped
  const existed = existsSync(destination)
  try {
    if (source && existsSync(source) && !(existed && (await haveSameBytes(source, destination)))) {
      await replaceFile(source, destination, platform)
      if (existed) void restart(destination)
    }
  } catch (error) {
    console.error('[pelmoria] pelmoria-network not updated', error)
  }
  return existsSync(destination) ? destination : null
}

const haveSameBytes = async (one: string, other: string): Promise<boolean> =>
  (await stat(one)).size === (await stat(other)).size && (await readFile(one)).equals(await readFile(other))

export const replaceFile = async (
  source: string,
  destination: string,
  platform: NodeJS.Platform,
  move = rename,
): Promise<void> => {
  const newFile = `${destination}.new`
  await mkdir(path.dirname(destination), { recursive: true })
  await copyFile(source, newFile)
  if (platform !== 'win32') await chmod(newFile, 0o755)
  if (platform !== 'win32' || !existsSync(destination)) return move(newFile, destination)

  // On Windows a running program can be moved, but not overwritten or deleted.
  const old = await rm(`${destination}.old`, { force: true }).then(
    () => `${destination}.old`,
    () => `${destination}.old-${Date.now()}`,
  )
  await move(destination, old)
  try {
    await move(newFile, destination)
  } catch (error) {
    await move(old, destination)
    throw error
  }
  await rm(old).catch(() => {}) // the old program is still running
}

/** Restarts the daemon if it is running. Any command starts a stopped daemon, so "who" is run. */
export const restartDaemon = async (program: string): Promise<void> => {
  const stop = await runProcess(program, ['stop'], { timeout: STOP_LIMIT_MS }).catch(() => undefined)
  if (stop?.code !== 0 || /not running/i.test(stop.stdout + stop.stderr)) return
  spawnProcess(program, ['who'], { detached: true, stdio: 'ignore' })
    .on('error', () => {}) // the daemon also starts when the network is next used
    .unref()
}
