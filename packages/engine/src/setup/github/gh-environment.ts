import { delimiter } from 'node:path'
import { type Environment, prependPath, toolDirs } from '../../agents'

/**
 * Adds the folders of installed tools: the GitHub program needs git, which may have been installed while the
 * application runs.
 */
export const ghEnvironment = (): Environment => {
  const folders = toolDirs()
  return folders.length > 0 ? prependPath(process.env, folders, delimiter) : process.env
}
