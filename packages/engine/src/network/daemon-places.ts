import path from 'node:path'

/** The daemon's home folder. */
export const networkHome = (home: string, env: NodeJS.ProcessEnv): string =>
  env.PELMORIA_NETWORK_HOME?.trim() || path.join(home, '.pelmoria', 'network')

/** The application's own copy of the daemon program. */
export const managedBin = (home: string, platform: NodeJS.Platform): string =>
  path.join(home, '.pelmoria', 'bin', platform === 'win32' ? 'pelmoria-network.exe' : 'pelmoria-network')
