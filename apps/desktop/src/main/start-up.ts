import { homedir } from 'node:os'
import path from 'node:path'
import { createEngine, type EngineWorld, pcIdFor } from '@pelmoria/engine'
import { registerEngineBridge } from './engine-bridge'
import type { Shell } from './shell'
import { registerShellChannels } from './shell-channels'
import { showInTray } from './tray'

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
const STEPS: readonly ((start: StartUp) => unknown)[] = [makeEngine, offerFoldersAndLinks]

function makeEngine({ shell, dataFolder, world }: StartUp): void {
  const engine = createEngine({ dataDir: dataFolder, pcId: pcIdFor(dataFolder), deps: world })
  shell.engine = engine
  registerEngineBridge({ platform: shell.platform, engine, windows: shell.windows })
}

function offerFoldersAndLinks({ shell: { platform, windows } }: StartUp): void {
  registerShellChannels({ platform, windows, projectsFolder: path.join(homedir(), 'pelmoria', 'projects') })
}

const TEXTS = { failed: 'pelmoria을 시작하지 못했어요', close: '닫기' }

/** Starts the application. Without an engine or a window it says why and ends, rather than live on unseen. */
export const startUp = async (start: StartUp): Promise<void> => {
  const { shell } = start
  const { platform, background } = shell
  try {
    // The browser comes up meanwhile; its failure is met below.
    const browser = platform.start({ headless: background })
    browser.catch(() => {})
    for (const step of STEPS) await step(start)
    await browser
    await shell.openFirst()
    showInTray(shell)
  } catch (error) {
    console.error('[pelmoria] start failed', error)
    process.exitCode = 1
    const detail = error instanceof Error ? error.message : String(error)
    await platform.ask({
      title: 'pelmoria',
      message: TEXTS.failed,
      detail,
      buttons: [TEXTS.close],
      defaultId: 0,
      cancelId: 0,
    })
    await shell.quit()
    return
  }
  await shell.engine?.start().catch((error: unknown) => {
    console.error('[pelmoria] engine start failed', error)
  })
}
