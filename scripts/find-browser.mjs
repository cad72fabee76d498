// Finds an installed Chromium-based browser, for the first run, the tests and the application. Imports only Node.js
// built-ins, since it also runs before packages are installed.
import { accessSync, constants, statSync } from 'node:fs'
import path from 'node:path'

const linuxCommands = [
  'google-chrome-stable',
  'google-chrome',
  'microsoft-edge-stable',
  'microsoft-edge',
  'chromium',
  'chromium-browser',
]

const macApplications = [
  'Google Chrome.app/Contents/MacOS/Google Chrome',
  'Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
  'Chromium.app/Contents/MacOS/Chromium',
]

const windowsPrograms = [
  'Google\\Chrome\\Application\\chrome.exe',
  'Microsoft\\Edge\\Application\\msedge.exe',
  'Chromium\\Application\\chrome.exe',
]

/** @param {string} file */
function isProgram(file) {
  try {
    accessSync(file, constants.X_OK)
    return statSync(file).isFile()
  } catch {
    return false // missing, or not executable for us
  }
}

/**
 * @param {NodeJS.ProcessEnv} env
 * @param {NodeJS.Platform} platform
 * @returns {string[]} every place to look, best first
 */
export function browserPlaces(env, platform) {
  if (platform === 'win32') {
    const roots = [env.PROGRAMFILES, env['PROGRAMFILES(X86)'], env.LOCALAPPDATA].filter(
      (root) => root !== undefined,
    )
    return windowsPrograms.flatMap((program) => roots.map((root) => path.win32.join(root, program)))
  }
  const folders = (env.PATH ?? '').split(':').filter((folder) => folder.startsWith('/'))
  const onPath = linuxCommands.flatMap((command) => folders.map((folder) => path.posix.join(folder, command)))
  if (platform !== 'darwin') return onPath
  const roots = ['/Applications', ...(env.HOME ? [path.posix.join(env.HOME, 'Applications')] : [])]
  // On macOS, the search path can only contain a package manager's Chromium, so it comes last.
  return [
    ...macApplications.flatMap((application) => roots.map((root) => path.posix.join(root, application))),
    ...onPath,
  ]
}

/**
 * The browser's program file: the one named in `PELMORIA_BROWSER`, else the search path and the system's usual places.
 * @param {{ env?: NodeJS.ProcessEnv, platform?: NodeJS.Platform, exists?: (file: string) => boolean }} [world]
 * @returns {string | undefined} undefined when none is installed
 * @throws when `PELMORIA_BROWSER` names something that cannot be run
 */
export function findBrowser({ env = process.env, platform = process.platform, exists = isProgram } = {}) {
  const named = env.PELMORIA_BROWSER
  if (named) {
    if (exists(named)) return named
    throw new Error(`PELMORIA_BROWSER names ${named}, which is not a program that can be run.`)
  }
  return browserPlaces(env, platform).find(exists)
}
