import { homedir } from 'node:os'
import path from 'node:path'
import type { DesktopPlatform } from './platform'
import { originVariable } from './remote/cloud/config'

/**
 * The path of the built-in OAuth client. A development build can use another file, and a server that simulates Google.
 */
export const googleSettings = (
  { packaged, paths }: Pick<DesktopPlatform, 'packaged' | 'paths'>,
  env = process.env,
): { clientFile: string; origin?: string } =>
  packaged
    ? { clientFile: path.join(paths.resources, 'google-oauth.json') }
    : {
        clientFile:
          env.PELMORIA_GOOGLE_CLIENT_FILE ||
          path.join(homedir(), '.pelmoria', 'keys', 'google-oauth-desktop.json'),
        origin: originVariable(env, 'PELMORIA_GOOGLE_ORIGIN'),
      }
