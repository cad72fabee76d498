// Runs the built application with stand-ins for all services, in a temporary home folder. The first argument is the
// application's script.
import { spawn } from 'node:child_process'
import { mkdtempSync, realpathSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { createEngine, pcIdFor } from '@pelmoria/engine'
import { startModelServer } from '../model'
import { DEMO_PARTS, SCENES } from '.'
import { demoScript } from './demo-script'
import { changeHomeFolder } from './environment'

// A short name: the application creates a socket in this folder, and socket paths have a length limit.
const home = realpathSync(mkdtempSync(path.join(tmpdir(), 'pelmoria-')))
process.on('exit', () => rmSync(home, { recursive: true, force: true, maxRetries: 5 }))
const dataDir = path.join(home, 'data')
const folders = {
  home,
  project: path.join(home, '동네 빵집'),
  assistant: path.join(home, 'pelmoria'),
  data: dataDir,
}

const interrupted = new AbortController()
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => interrupted.abort())

changeHomeFolder(home)
const model = await startModelServer(demoScript(SCENES, folders))
Object.assign(process.env, model.claudeEnv(home), {
  PELMORIA_USER_DATA: dataDir,
  PELMORIA_LOGIN_API: model.url,
  PELMORIA_GEMINI_API: model.url,
})
for (const part of DEMO_PARTS) Object.assign(process.env, await part.start?.(folders))

// Some parts choose credits to pay for sample pictures. The engine accepts that only with a credits service, which it
// does not call here.
const deps = { imageCredits: { url: '', accessToken: () => null } }
const engine = createEngine({ dataDir, pcId: pcIdFor(dataDir), deps })
for (const part of DEMO_PARTS) await part.seed?.(engine, folders)
await engine.stop()
if (interrupted.signal.aborted) process.exit(1)

console.log(`The demo runs in ${home}, which is deleted when you quit (Ctrl+C).
The Claude program is real, its model is a script.
Send one of these sentences, or its number, in a conversation of the project "${path.basename(folders.project)}" or to the assistant:
`)
for (const [index, { sentence, shows }] of SCENES.entries())
  console.log(`  ${index + 1}. ${sentence}  (${shows})`)
console.log('\nAlso to try:')
for (const hint of DEMO_PARTS.flatMap(({ hints = [] }) => hints)) console.log(`  - ${hint}`)

const stops = DEMO_PARTS.flatMap((part) => part.startPrograms?.(folders) ?? [])
const application = spawn(process.execPath, process.argv.slice(2), { stdio: 'inherit' })
// Forward only SIGTERM: Ctrl+C and a closed terminal reach the application directly.
process.on('SIGTERM', () => application.kill('SIGTERM'))
application.on('exit', async (code) => {
  await Promise.allSettled(stops.map((stop) => stop()))
  process.exit(code ?? 1)
})
