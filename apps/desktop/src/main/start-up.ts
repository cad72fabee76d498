import type { Engine } from '@pelmoria/engine'
import type { StartUp } from './assembly'
import { useCompileCache } from './compile-cache'
import { failStart } from './failures'

/** Starts the application and returns its engine. Undefined if it is already running or could not start. */
export const startUp = async (start: StartUp): Promise<Engine | undefined> => {
  const { shell, dataFolder } = start
  try {
    if (!(await shell.takeInstanceLock())) return undefined
    const browser = shell.platform.start({ headless: shell.background })
    browser.catch(() => {}) // no unhandled rejection if it fails before `assemble` awaits it
    useCompileCache(dataFolder)
    const { assemble } = await import('./assembly')
    return await assemble(start, browser)
  } catch (error) {
    await failStart(shell, error)
    return undefined
  }
}
