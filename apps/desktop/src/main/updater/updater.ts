import type { UpdateStatus } from '@pelmoria/contract'
import { lineTrouble } from '@pelmoria/engine/basics'
import type { Updater } from '../platform'
import { compareVersions } from '../versions'
import { installAttempt } from './install-attempt'
import { createUpdateGate } from './update-gate'

const FIRST_CHECK_MS = 30_000
const CHECK_EVERY_MS = 4 * 3600_000
const POKE_EVERY_MS = 60_000
/** If the process has not ended after this time, the installation has failed. */
const INSTALL_LIMIT_MS = 60_000

const INSTALL_LINES = {
  idle: 'installing (idle)',
  overdue: 'installing after a day of waiting — interrupting the running turn',
  asked: 'installing (asked)',
}

export interface UpdaterOptions {
  updater: Pick<
    Updater,
    'autoDownload' | 'autoInstallOnAppQuit' | 'on' | 'checkForUpdates' | 'quitAndInstall'
  >
  version: string
  /** Whether an update would interrupt work. Call `poke` when this may have changed. */
  isBusy(): boolean
  /** Whether an agent works without the person watching. */
  workingAlone(): boolean
  /** Whether the person is using the application. */
  inUse(): boolean
  quitting(): boolean
  /** If true, no checks are scheduled. */
  onlyWhenAsked?: boolean
  onStatus(status: UpdateStatus): void
  log(message: string): void
  attemptFile: string
  /** Only with the platform's own installer, which quits the application itself. Runs `callback` just before that. */
  quitForUpdate?(callback: () => void): void
  /** Stops the engine. */
  beforeInstall(): Promise<void>
  /** Quits the application and starts it again. */
  restart(): void
  now?(): number
}

export interface RunningUpdater {
  status(): UpdateStatus
  check(): Promise<UpdateStatus>
  /** Installs a downloaded update now. */
  install(): void
  /** Installs a downloaded update if the application is idle or the update has waited too long. */
  poke(): void
  stop(): void
}

/** An updater that does nothing and always has this status. */
export const switchedOff = (status: UpdateStatus): RunningUpdater => ({
  status: () => status,
  check: async () => status,
  install: () => {},
  poke: () => {},
  stop: () => {},
})

/** Checks for updates regularly, reports the status, and installs an update when the application is idle. */
export const startUpdater = (options: UpdaterOptions): RunningUpdater => {
  const { updater, version, onStatus, log, now = Date.now } = options
  const attempt = installAttempt(options.attemptFile, log)

  const next = attempt.read()
  const lastFailed = next !== undefined && compareVersions(version, next) < 0
  updater.autoDownload = !lastFailed
  updater.autoInstallOnAppQuit = !lastFailed
  if (lastFailed) {
    log(`the install of ${next} did not land (still ${version}): no automatic install until one does`)
    const off: UpdateStatus = { version, state: 'off', why: 'install-failed', next }
    onStatus(off)
    return switchedOff(off)
  }
  if (next) attempt.clear()

  let status: UpdateStatus = { version, state: 'idle' }
  onStatus(status)
  const setStatus = (change: Omit<UpdateStatus, 'version'>) => {
    const { next, checkedAt } = status
    status = {
      version,
      ...(next !== undefined && change.state !== 'latest' && { next }),
      ...(checkedAt !== undefined && { checkedAt }),
      ...change,
    }
    onStatus(status)
  }
  const isReady = () => status.state === 'ready'
  const reportError = (error: Error) => {
    if (!isReady())
      setStatus({ state: 'error', message: lineTrouble(error) ?? error.message, checkedAt: now() })
  }

  const install = createInstaller(options, () => {
    if (status.next) attempt.save(status.next, now())
  })
  const gate = createUpdateGate({
    isBusy: () => options.isBusy() || options.workingAlone(),
    inUse: options.inUse,
    now,
    install,
  })

  updater.on('checking-for-update', () => {
    if (status.state !== 'downloading' && !isReady()) setStatus({ state: 'checking' })
  })
  updater.on('update-available', ({ version: next }) => {
    log(`available ${next}`)
    setStatus({ state: 'downloading', next, percent: 0, checkedAt: now() })
  })
  updater.on('update-not-available', () => {
    if (!isReady()) setStatus({ state: 'latest', checkedAt: now() })
  })
  updater.on('download-progress', ({ percent }) =>
    setStatus({ state: 'downloading', percent: Math.round(percent) }),
  )
  updater.on('update-downloaded', ({ version: next }) => {
    log(`downloaded ${next}`)
    setStatus({ state: 'ready', next })
    gate.downloaded()
  })
  updater.on('error', (error) => {
    log(`error: ${error.message}`)
    reportError(error)
  })

  const check = async () => {
    try {
      await updater.checkForUpdates()
    } catch (error) {
      log(`check failed: ${error}`)
      reportError(error as Error)
    }
    return status
  }
  const timers = [setInterval(gate.poke, POKE_EVERY_MS).unref()]
  if (!options.onlyWhenAsked)
    timers.push(setTimeout(check, FIRST_CHECK_MS).unref(), setInterval(check, CHECK_EVERY_MS).unref())

  return {
    status: () => status,
    check,
    install: () => {
      if (isReady()) void install('asked')
    },
    poke: gate.poke,
    stop: () => timers.forEach(clearTimeout),
  }
}

/** Runs at most one installation. The engine is stopped first, so a failed installation restarts the application. */
const createInstaller = (options: UpdaterOptions, saveAttempt: () => void) => {
  const { updater, log, quitForUpdate } = options
  let begun = false
  quitForUpdate?.(saveAttempt)

  return async (reason: keyof typeof INSTALL_LINES): Promise<void> => {
    // A quit ends the running turns. Without this check, their end would start a waiting installation, which restarts
    // the application.
    if (begun || options.quitting()) return
    begun = true
    log(INSTALL_LINES[reason])
    await options.beforeInstall().catch((error) => log(`stop before install failed: ${error}`))
    if (!quitForUpdate) saveAttempt() // otherwise it is called just before the application quits

    const restart = (cause: unknown) => {
      clearTimeout(quitTimer)
      log(`install failed, starting again: ${cause}`)
      saveAttempt() // otherwise the next start would try again, fail and restart
      options.restart()
    }
    const quitTimer = setTimeout(restart, INSTALL_LIMIT_MS, 'the application did not quit').unref()
    updater.on('error', restart)
    try {
      updater.quitAndInstall(true, true)
    } catch (error) {
      restart(error)
    }
  }
}
