import path from 'node:path'
import { BrowserLauncher } from './chromium/browser-launcher'
import { type InstanceLock, takeInstanceLock } from './os/instance-lock'
import { waitForPredecessor } from './os/relaunch'

type OnSecond = (data: unknown) => void

/**
 * The first steps of a start: the instance lock, and then the browser's process. The browser takes longest to start, so
 * main.ts runs them before it loads the rest of the application. This file must import little.
 */
export class EarlyStart {
  readonly launcher: BrowserLauncher
  private lock: Promise<InstanceLock | undefined> | undefined
  private setOnSecond: (onSecond: OnSecond) => void = () => {}
  /**
   * Resolves with the handler for later starts once this start has loaded the application. What later starts have sent
   * waits until then.
   */
  private readonly onSecond = new Promise<OnSecond>((resolve) => {
    this.setOnSecond = resolve
  })

  constructor(
    private readonly data: string,
    private readonly env: NodeJS.ProcessEnv,
  ) {
    this.launcher = new BrowserLauncher(path.join(data, 'browser'), env)
  }

  /**
   * Resolves with false if the application is already running. Throws nothing, since only the loaded application can
   * show an error: its own calls of `takeLock` and `launcher.launch` then throw it.
   */
  async run(me: unknown, headless: boolean): Promise<boolean> {
    const lock = await this.takeLock(me).catch(() => null) // undefined would mean that another instance is running
    if (lock) await this.launcher.launchEarly(headless)
    return lock !== undefined
  }

  /** Takes the lock once. Later calls get the same result. `onSecond` handles later starts of the application. */
  takeLock(me: unknown, onSecond?: OnSecond): Promise<InstanceLock | undefined> {
    if (onSecond) this.setOnSecond(onSecond)
    this.lock ??= waitForPredecessor(this.env).then(() =>
      takeInstanceLock(this.data, me, (second) => void this.onSecond.then((run) => run(second))),
    )
    return this.lock
  }
}
