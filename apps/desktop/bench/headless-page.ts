// The application's page with a real engine, in a headless browser.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { ChatMessage, SetupStatus } from '@pelmoria/contract'
import { createEngine, type Engine, pcIdFor } from '@pelmoria/engine'
import { registerIpc } from '../src/main/bridge/engine-bridge'
import { BRIDGE_DATA, pageBridge } from '../src/main/bridge/page-bridge'
import { applicationIcon } from '../src/main/icons'
import { createDesktopPlatform } from '../src/main/platform'
import { ChromiumHost, type PageTarget } from '../src/main/platform/chromium/chromium-host'

const folder = mkdtempSync(path.join(tmpdir(), 'pelmoria-bench-'))

const { launch } = ChromiumHost.prototype
let host: ChromiumHost | undefined
let target: PageTarget | undefined
/** Keeps the browser and its page, which the platform does not hand out. */
ChromiumHost.prototype.launch = async function (...args) {
  host = this
  target = await launch.apply(this, args)
  return target
}

const platform = createDesktopPlatform(
  {
    name: 'pelmoria',
    version: '1',
    packaged: false,
    data: folder,
    resources: folder,
    pages: path.join(String(process.env.PELMORIA_BUILD), 'ui'),
    icon: applicationIcon,
    bridge: pageBridge,
    bridgeData: BRIDGE_DATA,
  },
  { env: { ...process.env, XDG_DATA_HOME: folder } },
)
export const engine = createEngine({
  dataDir: folder,
  pcId: pcIdFor(folder),
  deps: { zunDir: path.join(folder, 'assistant'), userConfigDir: path.join(folder, 'login') },
})
const READY: SetupStatus = { ready: true, items: [], login: 'done' }
/** Says that the setup is complete. Otherwise the page would install missing programs. */
const call = ((method, params) =>
  method === 'setup.status' ? Promise.resolve(READY) : engine.call(method, params)) as Engine['call']

await platform.start({ headless: true })
registerIpc({ ipc: platform, engine: { ...engine, call }, windows: () => [window] })
export const window = await platform.openWindow({
  page: 'index.html',
  title: 'pelmoria',
  width: 1280,
  height: 820,
  background: '#ffffff',
})
await window.loaded

/** Evaluates an expression in the page. */
export const inPage = async (expression: string): Promise<number> => {
  const answer = await target?.session.send('Runtime.evaluate', { expression, awaitPromise: true })
  return answer?.result.value
}

export const typeInPage = (text: string) => target?.session.send('Input.insertText', { text })

const { key: sessionKey } = await engine.call('zun.history', {})
let answers = 0

/** Shows an answer of the assistant in the window. Returns a function that removes it again. */
export const showAnswer = (text: string) => {
  const message: ChatMessage = { id: `answer ${++answers}`, role: 'assistant', text, ts: Date.now() }
  window.send('engine:event', { type: 'message', sessionKey, message })
  return () => window.send('engine:event', { type: 'message.removed', sessionKey, id: message.id })
}

export const close = async () => {
  await host?.close()
  rmSync(folder, { recursive: true, force: true, maxRetries: 3 })
}
