// How much longer `npm start` takes than the application alone. Without a display the application exits at once with an
// error, so both are quick to measure.
import { spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'

const ROUNDS = 9

const folder = mkdtempSync(path.join(tmpdir(), 'pelmoria-bench-'))
process.on('exit', () => rmSync(folder, { recursive: true, force: true, maxRetries: 3 }))
const env = {
  ...process.env,
  NODE_EXTRA_CA_CERTS: undefined, // Where it is set, each start of Node.js takes 40 ms longer.
  HOME: folder,
  PELMORIA_USER_DATA: path.join(folder, 'data'),
  DISPLAY: undefined,
  WAYLAND_DISPLAY: undefined,
  DBUS_SESSION_BUS_ADDRESS: undefined,
}

const timeOf = (program: string, ...args: string[]): number => {
  const start = performance.now()
  const { status, stderr } = spawnSync(program, args, { env, encoding: 'utf8' })
  if (status !== 1) throw new Error(`${program} was expected to end without a display.\n${stderr}`)
  return performance.now() - start
}

const timeOfNpmStart = () => timeOf('npm', 'start')
const timeOfApplication = () => timeOf(process.execPath, 'apps/desktop/dist/main.mjs')

export default {
  '`npm start` before the process of the application begins': {
    aim: 350,
    run: () => {
      timeOfNpmStart() // Builds what has changed, so that the measured starts need not.
      const times = Array.from({ length: ROUNDS }, () => timeOfNpmStart() - timeOfApplication())
      return times.sort((a, b) => a - b)[Math.floor(ROUNDS / 2)]
    },
  },
}
