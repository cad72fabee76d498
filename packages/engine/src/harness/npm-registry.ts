import { findInPath, isFile, launchOf } from '../agents'
import type { Programs } from './programs'

/** npm's script below "node_modules". On Windows, the command "npm" is only a shim that starts this script. */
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
