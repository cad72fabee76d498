import { spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import path from 'node:path'
import { bootstrap } from './bootstrap.mjs'
import { buildIfChanged } from './build-if-changed.mjs'
import { giveUp, root } from './first-run/run.mjs'
import { personEnvironment } from './person-environment.mjs'
import { proxyEnvironment } from './proxy-environment.mjs'

export const applicationScript = path.join(root, 'apps/desktop/dist/main.mjs')

const { ppid } = process

/** Installs what the application needs, and builds it when a source changed since the last build. */
export const prepare = () => bootstrap(['browser']).then(buildIfChanged).catch(giveUp)

/** The agent kit ships the Claude program; at the end of the search path it serves whoever has none of their own. */
function shippedPrograms() {
  const kit = path.join(
    root,
    'node_modules/@anthropic-ai',
    `claude-agent-sdk-${process.platform}-${process.arch}`,
  )
  return [kit, `${kit}-musl`].filter((folder) => existsSync(folder))
}

/**
 * Runs a script in the person's own environment. This process ends with it, and passes on a request to end.
 * @param {string} script
 * @param {string[]} args
 */
export function launch(script, args) {
  const own = personEnvironment(process.env, root)
  // A company that reads along on secure connections puts its root certificate into the system's store, where Node.js
  // looks only when told to (from 22.19 and 24.6 on).
  /** @type {NodeJS.ProcessEnv} */
  const env = { NODE_USE_SYSTEM_CA: '1', ...own, ...proxyEnvironment(own) }
  env.PATH = [env.PATH ?? process.env.PATH, ...shippedPrograms()].filter(Boolean).join(path.delimiter)
  // After an update there is no console, and Windows would open one for it.
  const child = spawn(process.execPath, [script, ...args], { env, stdio: 'inherit', windowsHide: true })
  child.on('exit', (code, signal) => {
    process.exitCode = code ?? (signal ? 1 : 0)
  })
  // Ctrl+C reaches the application by itself; it decides when it is done, and this process waits for it.
  process.on('SIGINT', () => undefined)
  // So does the end of a console window on Windows, where the application would not outlive this process.
  if (process.platform === 'win32') process.on('SIGHUP', () => undefined)
  process.on('SIGTERM', () => child.kill('SIGTERM'))

  // When npm is told to end, many a shell between npm and this process ends alone and passes nothing on.
  if (process.env.npm_lifecycle_event) {
    const watch = setInterval(() => {
      if (process.ppid === ppid) return
      clearInterval(watch)
      child.kill('SIGTERM')
    }, 1000)
    watch.unref()
  }
}
