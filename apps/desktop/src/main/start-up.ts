import { homedir } from 'node:os'
import path from 'node:path'
import type { EngineWorld } from '@pelmoria/engine'
import { registerEngineBridge } from './bridge/engine-bridge'
import { registerShellChannels } from './bridge/shell-channels'
import { Notices } from './notices/notices'
import type { Shell } from './shell'
import { showInTray } from './windows/tray'

export interface StartUp {
  shell: Shell
  dataFolder: string
  /** Parts of the outside world that the engine takes from here instead of from the PC. */
  world?: Partial<EngineWorld>
}

/**
 * What pages and the engine rely on, in this order: each step may use what earlier ones made, and all of it is
 * there before the first page.
 */
const STEPS: readonly ((start: StartUp) => unknown)[] = [
  makeEngine,
  offerFoldersAndLinks,
  ({ shell }) => showInTray(shell),
]

async function makeEngine({ shell, dataFolder, world }: StartUp): Promise<void> {
  const { platform, windows } = shell
  // Only now, since reading the engine's code would keep the browser waiting.
  const { createEngine, pcIdFor } = await import('@pelmoria/engine')
  const notices = new Notices(shell)
  const engine = createEngine({
    dataDir: dataFolder,
    pcId: pcIdFor(dataFolder),
    deps: {
      openUrl: (url) => platform.openExternal(url),
      notify: notices.notify,
      waiting: notices.waiting,
      ...world,
    },
  })
  shell.engine = engine
  engine.onEvent(notices.onEvent)
  registerEngineBridge({ platform, engine, windows })
}

function offerFoldersAndLinks({ shell: { platform, windows } }: StartUp): void {
  registerShellChannels({ platform, windows, projectsFolder: path.join(homedir(), 'pelmoria', 'projects') })
}

const TEXTS = { failed: 'pelmoria를 시작하지 못했어요', close: '닫기' }

/** Starts the application, unless it runs already. */
export const startUp = async (start: StartUp): Promise<void> => {
  const { shell } = start
  try {
    if (!(await shell.takeInstanceLock())) return
    await bringUp(start)
  } catch (error) {
    await giveUp(shell, error)
    return
  }
  // Only now, since the window should not have to wait for it.
  await shell.engine?.start().catch((error: unknown) => {
    console.error('[pelmoria] engine start failed', error)
  })
}

const bringUp = async (start: StartUp): Promise<void> => {
  const { shell } = start
  // The browser comes up meanwhile; its failure is met below.
  const browser = shell.platform.start({ headless: shell.background })
  browser.catch(() => {})
  for (const step of STEPS) await step(start)
  await browser
  await shell.openFirst()
}

/** Without an engine or a window the application says why and ends, rather than live on unseen. */
const giveUp = async (shell: Shell, error: unknown): Promise<void> => {
  if (shell.quitting) return // the person was quicker
  console.error('[pelmoria] start failed', error)
  process.exitCode = 1
  await shell.platform.ask({
    title: 'pelmoria',
    message: TEXTS.failed,
    detail: error instanceof Error ? error.message : String(error),
    buttons: [TEXTS.close],
    defaultId: 0,
    cancelId: 0,
  })
  await shell.quit()
}
