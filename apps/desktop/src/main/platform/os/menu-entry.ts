import { appendFile, readdir, readFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import path from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'

/**
 * Hides our web app, which the browser has installed, from the desktop's application menu. Started from there, its
 * pages would have no application to connect to. The entry's file stays, since the window gets its icon from it.
 */
export async function hideMenuEntry(profile: string, env: NodeJS.ProcessEnv): Promise<void> {
  if (process.platform !== 'linux') return
  const folder = path.join(env.XDG_DATA_HOME || path.join(homedir(), '.local', 'share'), 'applications')
  // The browser writes the file a moment after the installation.
  for (let tries = 0; tries < 20; tries++) {
    let hidden = false
    for (const name of await readdir(folder).catch(() => [])) {
      if (!name.endsWith('.desktop')) continue
      const file = path.join(folder, name)
      const entry = await readFile(file, 'utf8')
      if (!entry.includes(`--user-data-dir=${profile}`) || entry.includes('NoDisplay=')) continue
      await appendFile(file, 'NoDisplay=true\n')
      hidden = true
    }
    if (hidden) return
    await pause(500)
  }
}
