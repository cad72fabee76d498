// Memory of the application's own process after long work in all subsystems, relative to the first round, in which each
// was used once. `PELMORIA_WORK_MINUTES=60` works for an hour.
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { APP_IDS } from '@pelmoria/contract'
import { BusyPerson } from '../test/support/busy-person'
import { EngineProcess } from '../test/support/engine-process'
import { GUIDE_OFF } from '../test/support/guide-off'
import { StartedApplication } from '../test/support/started-application'
import { VirtualScreen } from '../test/support/virtual-screen'

const workMs = (Number(process.env.PELMORIA_WORK_MINUTES) || 5) * 60_000
/** Time for threads and pages to clean up at the end of a round. */
const CALM_MS = 5000

const folder = mkdtempSync(path.join(tmpdir(), 'pelmoria-bench-'))
const programs = path.join(folder, 'bin')
const temporary = path.join(folder, 'tmp')
for (const dir of [programs, temporary]) mkdirSync(dir)
// Stands in for the save dialog: accepts the suggested name.
const acceptSuggestedName =
  'for option; do case $option in --filename=*) echo "$HOME/$(basename -- "$option")";; esac; done'
writeFileSync(path.join(programs, 'zenity'), `#!/bin/sh\n${acceptSuggestedName}\n`, { mode: 0o700 })

const screen = await VirtualScreen.open()
// Imported at run time, since the script finds the sources relative to its own file.
const { buildDemo } = await import(path.resolve('scripts/build.mjs'))
const application = new StartedApplication(
  folder,
  {
    PATH: `${programs}:${process.env.PATH}`,
    HOME: folder,
    TMPDIR: temporary,
    LANG: 'C.UTF-8',
    DISPLAY: screen.display,
  },
  { launcher: await buildDemo(String(process.env.PELMORIA_BUILD)), nodeFlags: ['--inspect=127.0.0.1:0'] },
)

let engine: EngineProcess | undefined

const memoryGrowthPercent = async () => {
  const page = await application.page()
  page.setDefaultTimeout(30_000)
  await page.evaluate(GUIDE_OFF)
  const { output } = application
  const watched = await EngineProcess.connect(output)
  engine = watched
  const home = String(/runs in (.+), which/.exec(output)?.[1])
  const sentences = [...output.matchAll(/^ +\d+\. (.+?) {2}\(/gm)].map(([, sentence]) => String(sentence))
  const person = new BusyPerson(page, home, sentences)
  for (const id of APP_IDS) await person.call('apps.install', { id })
  await person.start()

  const round = async () => {
    await person.round()
    await pause(CALM_MS)
    const { all, heap } = await watched.memory()
    console.log(`  round ${person.rounds}: ${all} MB, of which objects ${heap} MB`)
    return all
  }
  const start = Date.now()
  const first = await round()
  let last = await round()
  while (Date.now() - start < workMs) last = await round()
  if (person.failures.length > 0) throw new Error(person.failures.join('\n'))
  return (last / first) * 100
}

export const close = async () => {
  engine?.close()
  await application.end('SIGTERM')
  screen.close()
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
}

export default {
  'memory after long work in all subsystems': {
    aim: 150,
    unit: '% of that after the first round',
    limitMs: workMs + 30 * 60_000,
    run: memoryGrowthPercent,
  },
}
