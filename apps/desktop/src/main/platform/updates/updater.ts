/** The events of an updater, each with what it carries. */
export interface UpdaterEvents {
  'checking-for-update': undefined
  'update-available': { version: string }
  'update-not-available': { version: string }
  'download-progress': { percent: number }
  'update-downloaded': { version: string }
  /** Only the platform's installer tells this. */
  'before-quit-for-update': undefined
  error: Error
}

/** What the platform's update installer and the macOS self-updater both offer. */
export interface Updater {
  autoDownload: boolean
  autoInstallOnAppQuit: boolean
  on<E extends keyof UpdaterEvents>(event: E, callback: (detail: UpdaterEvents[E]) => void): unknown
  /** Resolves when the check and its download are over. A failure is the event "error". */
  checkForUpdates(): Promise<void>
  /** When it cannot install, it tells "error" and does not quit. */
  quitAndInstall(silent?: boolean, relaunch?: boolean): void
  /** For the last moment of an ordinary quit: installs what is prepared, without a restart. */
  installOnQuit(): void
  /** Ends a check that is under way. A prepared update stays. */
  stop(): Promise<void>
}
