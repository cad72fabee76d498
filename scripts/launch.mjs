import { spawn } from 'node:child_process'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import { giveUp, root } from './first-run/run.mjs'
import { personEnvironment } from './person-environment.mjs'
import { proxyEnvironment } from './proxy-environment.mjs'

export const applicationScript = path.join(root, 'apps/desktop/dist/main.mjs')

const runWhenPrepared = fileURLToPath(new URL('run-when-prepared.mjs', import.meta.url))

const { ppid } = process

/** Installs what the application needs, and builds it when a source changed since the last build. */
export async function prepare() {
  // Imported here, so that `launch` does not wait for these files before it starts Node.js.
  const { bootstrap } = await import('./bootstrap.mjs')
  const { buildIfChanged } = await import('./build-if-changed.mjs')
  await buildIfChanged(bootstrap(['browser'])).catch(giveUp)
}

/**
 * The agent SDK's Claude program is in one of two folders. Both come last in the search path, so that the person's own
 * program has priority.
 */
const sdkFolder = path.join(
  root,
  'node_modules/@anthropic-ai',
  `claude-agent-sdk-${process.platform}-${process.arch}`,
)
const shippedPrograms = [sdkFolder, `${sdkFolder}-musl`]

/**
 * Runs a script in the person's own environment. This process exits with it, and passes on SIGTERM.
 *
 * Node.js takes about as long to start as the checks of `prepare`, so both run at the same time. The script itself is not
 * loaded before `prepare` has finished.
 * @param {string} script
 * @param {string[]} args
 * @param {() => Promise<void>} [prepare]
 */
export async function launch(script, args, prepare = async () => undefined) {
  const own = personEnvironment(process.env, root)
  // Some companies inspect TLS connections with their own root certificate, which is in the system's store. Node.js reads
  // that store only with this variable (since 22.19 and 24.6).
  /** @type {NodeJS.ProcessEnv} */
  const env = { NODE_USE_SYSTEM_CA: '1', ...own, ...proxyEnvironment(own) }
  env.PATH = [env.PATH ?? process.env.PATH, ...shippedPrograms].filter(Boolean).join(path.delimiter)
  // After an update there is no console, and Windows would open one for the child process.
  const child = spawn(process.execPath, [runWhenPrepared, script, ...args], {
    env,
    stdio: ['inherit', 'inherit', 'inherit', 'pipe'],
    windowsHide: true,
  })
  child.on('exit', (code, signal) => {
    process.exitCode = code ?? (signal ? 1 : 0)
  })
  const pipe = /** @type {import('node:stream').Writable} */ (child.stdio[3])
  pipe.on('error', () => undefined) // the child was killed before it could run the script

  await prepare()
  pipe.end('.')

  // Ctrl+C reaches the application directly. It decides when to exit, and this process waits for it.
  process.on('SIGINT', () => undefined)
  // Closing a console window on Windows also reaches the application, which would not survive if this process exited
  // first.
  if (process.platform === 'win32') process.on('SIGHUP', () => undefined)
  process.on('SIGTERM', () => child.kill('SIGTERM'))

  // When npm is asked to exit, many shells between npm and this process exit without passing the signal on. This
  // process then gets another parent.
  if (process.env.npm_lifecycle_event) {
    const watch = setInterval(() => {
      if (process.ppid === ppid) return
      clearInterval(watch)
      child.kill('SIGTERM')
    }, 1000)
    watch.unref()
  }
}
