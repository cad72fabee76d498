import { existsSync } from 'node:fs'
import path from 'node:path'

interface Places {
  packaged: boolean
  resourcesPath: string
  /** The folder of the application's sources. */
  appPath: string
}

/**
 * The path of the control program, or null without one. In development `PELMORIA_AGENT_DESKTOP` can name another
 * program, such as the demo's.
 */
export const agentDesktopBin = (
  { packaged, resourcesPath, appPath }: Places,
  { platform, arch, env }: Pick<NodeJS.Process, 'platform' | 'arch' | 'env'> = process,
): string | null => {
  const folder = packaged ? resourcesPath : path.join(appPath, 'build', 'bin', `${platform}-${arch}`)
  const standardPath = path.join(
    folder,
    'agent-desktop',
    platform === 'win32' ? 'agent-desktop.exe' : 'agent-desktop',
  )
  const bin = (!packaged && env.PELMORIA_AGENT_DESKTOP) || standardPath
  return existsSync(bin) ? bin : null
}
