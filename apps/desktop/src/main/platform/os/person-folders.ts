import { existsSync, readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import path from 'node:path'

/** The operating system's folder for the data of an application with this name. */
export function applicationDataFolder(
  name: string,
  { env = process.env, platform = process.platform, home = homedir() }: FolderWorld = {},
): string {
  if (platform === 'win32')
    return path.win32.join(env.APPDATA || path.win32.join(home, 'AppData', 'Roaming'), name)
  if (platform === 'darwin') return path.posix.join(home, 'Library', 'Application Support', name)
  return path.posix.join(env.XDG_CONFIG_HOME || path.posix.join(home, '.config'), name)
}

/** The folder for the person's downloads. On Linux its name is in the person's language. */
export function downloadsFolder({
  env = process.env,
  platform = process.platform,
  home = homedir(),
}: FolderWorld = {}): string {
  const standardFolder = path.join(home, 'Downloads')
  if (platform !== 'linux') return standardFolder
  const names = path.join(env.XDG_CONFIG_HOME || path.join(home, '.config'), 'user-dirs.dirs')
  const text = existsSync(names) ? readFileSync(names, 'utf8') : ''
  const [, named] = /^XDG_DOWNLOAD_DIR="(.+)"$/m.exec(text) ?? []
  return named ? named.replace('$HOME', home) : standardFolder
}

interface FolderWorld {
  env?: NodeJS.ProcessEnv
  platform?: NodeJS.Platform
  home?: string
}
