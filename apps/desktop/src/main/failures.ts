import { PlatformUnavailable } from './platform'
import type { Shell } from './shell'

const TEXTS = {
  startFailed: 'pelmoria를 시작하지 못했어요',
  crashed: '예상하지 못한 오류가 생겨서 pelmoria를 끝내요',
  close: '닫기',
}

/** Without an engine or a window the application says why and ends, rather than live on unseen. */
export const failStart = async (shell: Shell, error: unknown): Promise<void> => {
  if (shell.quitting()) return // the quit caused the failure
  if (!(error instanceof PlatformUnavailable)) console.error('[pelmoria] start failed', error)
  await tellAndQuit(shell, TEXTS.startFailed, error)
}

/**
 * Node would end the process on an error that nobody caught, without a word on screen and without stopping the engine.
 * A rejection costs only the work that failed, so the application goes on; after an exception its state is unknown.
 */
export const catchStrayErrors = (shell: Shell, source: Pick<NodeJS.EventEmitter, 'on'> = process): void => {
  let crashed = false
  source.on('unhandledRejection', (error) => console.error('[pelmoria] unhandled rejection', error))
  source.on('uncaughtException', (error) => {
    if (crashed) return // a broken console would raise the next one
    crashed = true
    console.error('[pelmoria] uncaught exception', error)
    if (!shell.quitting()) void tellAndQuit(shell, TEXTS.crashed, error)
  })
}

const tellAndQuit = async (shell: Shell, message: string, error: unknown): Promise<void> => {
  process.exitCode = 1
  try {
    await shell.platform.ask({
      title: 'pelmoria',
      message,
      detail: error instanceof Error ? error.message : String(error),
      buttons: [TEXTS.close],
      defaultId: 0,
      cancelId: 0,
    })
  } finally {
    await shell.quit()
  }
}
