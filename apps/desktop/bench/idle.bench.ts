// What the application costs while nobody uses it, with all apps installed and its window in front, and what the bare
// browser costs on the same machine. `PELMORIA_IDLE_MINUTES=10` measures each for ten minutes.
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { APP_IDS } from '@pelmoria/contract'
import { prepareMeetings } from '@pelmoria/stand-ins/speech'
import { GUIDE_OFF } from '../test/support/guide-off'
import { StartedApplication } from '../test/support/started-application'
import { VirtualScreen } from '../test/support/virtual-screen'
import { prepareBareBrowser } from './bare-browser'

const idleMs = (Number(process.env.PELMORIA_IDLE_MINUTES) || 1) * 60_000
/** After this time the application has finished the work that it postpones at start. */
const SETTLED_MS = 60_000
/** Unit of the CPU times in /proc. */
const TICKS_PER_SECOND = 100

const folder = mkdtempSync(path.join(tmpdir(), 'pelmoria-bench-'))
const screen = await VirtualScreen.open()
const env = { ...process.env, HOME: folder, DISPLAY: screen.display, DBUS_SESSION_BUS_ADDRESS: undefined }
await prepareMeetings(path.join(folder, 'data')) // Otherwise installing the meetings app would download its models.

/** The fields of /proc/ID/stat from the parent's id on; empty if the process has ended. */
const statOf = (id: string): string[] => {
  try {
    return readFileSync(`/proc/${id}/stat`, 'latin1')
      .replace(/^.*\) \S /s, '')
      .split(' ')
  } catch {
    return []
  }
}

/** CPU seconds used by a process and all its descendants, including those that have ended. */
const cpuOf = (root: string): number => {
  const stats = new Map(readdirSync('/proc').map((id) => [id, statOf(id)]))
  const own = (id: string): number =>
    (stats.get(id) ?? []).slice(10, 14).reduce((sum, ticks) => sum + Number(ticks) / TICKS_PER_SECOND, 0)
  const withDescendants = (id: string): number =>
    [...stats].reduce(
      (sum, [child, [parent]]) => (parent === id ? sum + withDescendants(child) : sum),
      own(id),
    )
  return withDescendants(root)
}

/** CPU milliseconds used per second. */
const idleCost = async (root: string) => {
  await pause(SETTLED_MS)
  const before = cpuOf(root)
  await pause(idleMs)
  return ((cpuOf(root) - before) * 1000) / (idleMs / 1000)
}

const applicationCost = async () => {
  const started = new StartedApplication(folder, env)
  await started.numberFrom(`document.querySelector('#composer') && 1`)
  await started.numberFrom(`(async () => {
    for (const id of ${JSON.stringify(APP_IDS)}) await pelmoria.call('apps.install', { id })
    ${GUIDE_OFF}
    return 1
  })()`)
  const cost = await idleCost(started.pid)
  await started.end('SIGTERM')
  return cost
}

const bareBrowserCost = async () => {
  const { debugged, browser } = (await prepareBareBrowser(folder, env))()
  await debugged.numberFrom(`document.querySelector('p') && 1`)
  const cost = await idleCost(`${browser.id}`)
  await browser.close()
  return cost
}

export const close = () => {
  screen.close()
  rmSync(folder, { recursive: true, force: true, maxRetries: 3 })
}

const measured = { aim: 10, unit: 'ms of a core each second', limitMs: idleMs + 5 * 60_000 }

export default {
  'the unused application with its browser': { ...measured, run: applicationCost },
  'the bare browser': { ...measured, run: bareBrowserCost },
}
