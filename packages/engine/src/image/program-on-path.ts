import { findOnPath, isFile } from '../agents'

/** Used to skip relative entries of the search path, which mean another folder for each working folder. */
const isAbsolute = (file: string, platform: NodeJS.Platform): boolean =>
  (platform === 'win32' ? /^([a-z]:[\\/]|\\\\)/i : /^\//).test(file)

/** The program's first file on the search path, or null. */
export const programOnPath = (
  name: string,
  env: NodeJS.ProcessEnv,
  platform: NodeJS.Platform,
  exists: (file: string) => boolean = isFile,
): string | null => findOnPath(name, env, platform, (file) => isAbsolute(file, platform) && exists(file))
