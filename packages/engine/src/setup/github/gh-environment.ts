import { delimiter } from 'node:path'
import { type Environment, prependPath, toolDirs } from '../../agents'

/** The GitHub program calls git, which may have been installed since the application began to run. */
export const ghEnvironment = (): Environment => {
  const folders = toolDirs()
  return folders.length > 0 ? prependPath(process.env, folders, delimiter) : process.env
}
