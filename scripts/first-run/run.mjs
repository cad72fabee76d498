import { spawn } from 'node:child_process'
import { fileURLToPath } from 'node:url'

export const root = fileURLToPath(new URL('../..', import.meta.url))

/** An error that the person has to fix. Only its message is shown, without a stack trace. */
export class Unable extends Error {}

/** @param {unknown} text */
export const say = (text) => console.error(text)

/** @param {unknown} error @returns {never} */
export function giveUp(error) {
  say(error instanceof Unable ? error.message : error)
  process.exit(1)
}

/**
 * Runs a command. If this process is asked to exit, it first waits for the command to exit: the next start must not find
 * an installation that is still cleaning up.
 * @param {string} command
 * @param {string[]} args
 * @param {{ cwd?: string, env?: NodeJS.ProcessEnv, shell?: boolean }} [options]
 * @returns {Promise<boolean>} whether it ended well
 */
export function run(command, args, options = {}) {
  return new Promise((resolve, reject) => {
    // All output goes to standard error, since it is progress, not a result. Without standard input, the command cannot
    // ask questions.
    const child = spawn(command, args, { cwd: root, stdio: ['ignore', 2, 2], ...options })
    let stopped = false
    /** @param {NodeJS.Signals} signal */
    const stop = (signal) => {
      stopped = true
      if (signal === 'SIGTERM') child.kill(signal) // a terminal sends the other signals to the child as well
    }
    for (const signal of endingSignals) process.on(signal, stop)
    child.on('error', (error) => say(error.message))
    child.on('close', (code) => {
      for (const signal of endingSignals) process.off(signal, stop)
      if (stopped) reject(new Unable('Stopped.'))
      else resolve(code === 0)
    })
  })
}

/** @type {NodeJS.Signals[]} */
const endingSignals = ['SIGINT', 'SIGTERM', 'SIGHUP']

const outerSettings =
  /^(NODE_ENV|npm_config_(workspaces?|include_workspace_root|omit|include|only|also|production|dev|optional|dry_run|package_lock_only))$/i

/**
 * The environment without the settings of an outer npm command, which npm passes on to every command inside it. With
 * them, our own npm commands would skip the build tools.
 */
function innerEnvironment() {
  return Object.fromEntries(Object.entries(process.env).filter(([name]) => !outerSettings.test(name)))
}

/**
 * @param {string[]} args
 * @param {{ cwd?: string, env?: NodeJS.ProcessEnv }} [options]
 */
export function npm(args, { cwd = root, env = {} } = {}) {
  const options = { cwd, env: { ...innerEnvironment(), ...env } }
  const program = process.env.npm_execpath
  if (program?.endsWith('.js')) return run(process.execPath, [program, ...args], options)
  return run('npm', args, { ...options, shell: process.platform === 'win32' })
}
