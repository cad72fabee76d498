import { findInPath, isFile, launchOf } from '../agents'
import type { Programs } from './programs'

/** Below "node_modules"; on Windows npm itself is only a shim. */
const NPM_SCRIPT = ['npm', 'bin', 'npm-cli.js']

/** Address of the registry that the person's npm uses; empty without npm. */
export const npmRegistry = async (programs: Programs): Promise<string> => {
  const npm = findInPath('npm')
  if (npm === null) return ''
  const runner = { platform: process.platform, exists: isFile, nodePath: () => process.execPath }
  const launch = launchOf(runner, npm, NPM_SCRIPT)
  if (typeof launch === 'string') return ''
  const { code, stdout } = await programs.run(launch.command, [...launch.args, 'config', 'get', 'registry'])
  return code === 0 ? stdout.trim() : ''
}
