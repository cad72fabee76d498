import { PlatformUnavailable } from './platform'
import type { Shell } from './shell'

const TEXTS = {
  startFailed: 'pelmoria를 시작하지 못했어요',
  crashed: '예상하지 못한 오류가 생겨서 pelmoria를 끝내요',
  close: '닫기',
}

/** Shows why the start failed and quits. Without an engine or a window, the application would go on running unseen. */
export const failStart = async (shell: Shell, error: unknown): Promise<void> => {
  if (shell.quitting()) return // the quit caused the failure
  if (!(error instanceof PlatformUnavailable)) console.error('[pelmoria] start failed', error)
  await showErrorAndQuit(shell, TEXTS.startFailed, error)
}

/**
 * Node.js ends the process on an uncaught error, without a message and without stopping the engine. After an unhandled
 * rejection only the work that failed is lost, so the application goes on. After an exception its state is unknown, so
 * it quits.
 */
export const catchStrayErrors = (shell: Shell, source: Pick<NodeJS.EventEmitter, 'on'> = process): void => {
  let crashed = false
  source.on('unhandledRejection', (error) => console.error('[pelmoria] unhandled rejection', error))
  source.on('uncaughtException', (error) => {
    if (crashed) return // logging to a broken console would throw again
    crashed = true
    console.error('[pelmoria] uncaught exception', error)
    if (!shell.quitting()) void showErrorAndQuit(shell, TEXTS.crashed, error)
  })
}

const showErrorAndQuit = async (shell: Shell, message: string, error: unknown): Promise<void> => {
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
