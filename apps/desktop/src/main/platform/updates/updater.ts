/** The events of an updater, each with the type of its argument. */
export interface UpdaterEvents {
  'checking-for-update': undefined
  'update-available': { version: string }
  'update-not-available': { version: string }
  'download-progress': { percent: number }
  'update-downloaded': { version: string }
  /** Emitted only by the platform's installer. */
  'before-quit-for-update': undefined
  error: Error
}

/** The common interface of the platform's update installer and the macOS self-updater. */
export interface Updater {
  autoDownload: boolean
  autoInstallOnAppQuit: boolean
  on<E extends keyof UpdaterEvents>(event: E, callback: (detail: UpdaterEvents[E]) => void): unknown
  /** Resolves when the check and its download have ended. A failure is emitted as "error". */
  checkForUpdates(): Promise<void>
  /** If the update cannot be installed, emits "error" and does not quit. */
  quitAndInstall(silent?: boolean, relaunch?: boolean): void
  /** Installs a prepared update at the very end of an ordinary quit, without a restart. */
  installOnQuit(): void
  /** Aborts a running check. A prepared update stays. */
  stop(): Promise<void>
}
