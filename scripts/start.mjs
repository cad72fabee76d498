// Starts the application, with what it needs, and built anew when a source changed since the last build.
import { spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import path from 'node:path'
import { bootstrap } from './bootstrap.mjs'
import { buildIfChanged } from './build-if-changed.mjs'
import { giveUp, root } from './first-run/run.mjs'

/** The agent kit ships the Claude program; at the end of the search path it serves whoever has none of their own. */
function searchPath() {
  const kit = path.join(
    root,
    'node_modules/@anthropic-ai',
    `claude-agent-sdk-${process.platform}-${process.arch}`,
  )
  const shipped = [kit, `${kit}-musl`].filter((folder) => existsSync(folder))
  return [process.env.PATH, ...shipped].filter(Boolean).join(path.delimiter)
}

const { ppid } = process
await bootstrap(['browser']).then(buildIfChanged).catch(giveUp)
process.env.PATH = searchPath()
const child = spawn(
  process.execPath,
  [path.join(root, 'apps/desktop/dist/main.mjs'), ...process.argv.slice(2)],
  {
    stdio: 'inherit',
  },
)
child.on('exit', (code, signal) => {
  process.exitCode = code ?? (signal ? 1 : 0)
})
// Ctrl+C reaches the application by itself; it decides when it is done, and this process waits for it.
process.on('SIGINT', () => undefined)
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
