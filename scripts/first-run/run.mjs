import { spawn } from 'node:child_process'
import { fileURLToPath } from 'node:url'

export const root = fileURLToPath(new URL('../..', import.meta.url))

/** Something the person has to mend; its message is all they need to see. */
export class Unable extends Error {}

/** @param {unknown} text */
export const say = (text) => console.error(text)

/** @param {unknown} error @returns {never} */
export function giveUp(error) {
  say(error instanceof Unable ? error.message : error)
  process.exit(1)
}

/**
 * Told to end, it waits for the command to end first: the next start must not meet an installation that still tidies up.
 * @param {string} command
 * @param {string[]} args
 * @param {{ cwd?: string, env?: NodeJS.ProcessEnv, shell?: boolean }} [options]
 * @returns {Promise<boolean>} whether it ended well
 */
export function run(command, args, options = {}) {
  return new Promise((resolve, reject) => {
    // Its output is news, not a result, so all of it goes to standard error; and nothing may ask a question.
    const child = spawn(command, args, { cwd: root, stdio: ['ignore', 2, 2], ...options })
    let stopped = false
    /** @param {NodeJS.Signals} signal */
    const stop = (signal) => {
      stopped = true
      if (signal === 'SIGTERM') child.kill(signal) // the others reach it by themselves
    }
    for (const signal of endings) process.on(signal, stop)
    child.on('error', (error) => say(error.message))
    child.on('close', (code) => {
      for (const signal of endings) process.off(signal, stop)
      if (stopped) reject(new Unable('Stopped.'))
      else resolve(code === 0)
    })
  })
}

/** @type {NodeJS.Signals[]} */
const endings = ['SIGINT', 'SIGTERM', 'SIGHUP']

const outerSettings =
  /^(NODE_ENV|npm_config_(workspaces?|include_workspace_root|omit|include|only|also|production|dev|optional|dry_run|package_lock_only))$/i

/** Settings of the outer npm command reach ours through the environment and would leave the build tools out. */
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
