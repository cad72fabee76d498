import path from 'node:path'
import { type EngineEvent, UPDATES_CHANNELS, type UpdateStatus } from '@pelmoria/contract'
import { push, serve } from '../bridge/serve'
import { bundleOf, isAdhocSigned, isFromStore, isInstallation } from '../platform'
import { readRelease } from '../release'
import type { Shell } from '../shell'
import { createBusyTracker } from './busy-tracker'
import { updateLog } from './update-log'
import { type RunningUpdater, startUpdater, switchedOff } from './updater'
import { updatesOff } from './updates-off'

/** After this time without a key press, click or scroll, an open window no longer counts as used. */
const UNUSED_AFTER_MS = 10 * 60_000

interface UpdatesDeps {
  shell: Shell
  dataFolder: string
  env?: NodeJS.ProcessEnv
}

/**
 * Connects the updater to the shell. Created before the engine starts, so that it sees resumed turns; `start` is called
 * last.
 */
export class Updates {
  private running: RunningUpdater | undefined
  private required = false
  /** Whether a slide show is running. */
  presenting = false
  /** When a page last reported that it is sending a file. */
  private sentAt = 0
  private readonly busy = createBusyTracker(() => this.running?.poke())

  constructor(private readonly deps: UpdatesDeps) {}

  readonly onEvent = (event: EngineEvent): void => this.busy.handle(event)

  /** Whether a turn is running, or a meeting is being recorded or processed. */
  get isWorking(): boolean {
    return this.busy.isBusy()
  }

  /** The cloud refuses this version. Every status reports that from now on, and a check starts. */
  readonly updateRequired = (): void => {
    if (this.required) return
    this.required = true
    this.announceRequired()
  }

  async start(workingAlone: () => boolean): Promise<void> {
    const { platform, windows } = this.deps.shell
    const running = await this.startUpdater(workingAlone)
    this.running = running
    serve(
      platform,
      UPDATES_CHANNELS,
      { from: windows },
      {
        status: () => this.withRequired(running.status()),
        check: async () => this.withRequired(await running.check()),
        install: running.install,
        sending: () => {
          this.sentAt = Date.now()
        },
      },
    )
    if (this.required) this.announceRequired()
    // Tells pages that have asked before the channels were ready.
    else if (running.status().state === 'off') this.send(running.status())
  }

  private async startUpdater(workingAlone: () => boolean): Promise<RunningUpdater> {
    const { shell, dataFolder, env = process.env } = this.deps
    const { platform, exe } = shell
    const { version, packaged, paths } = platform
    const bundle = process.platform === 'darwin' ? bundleOf(exe) : undefined
    const adhocBundle = bundle && isAdhocSigned(bundle) ? bundle : undefined
    const why = updatesOff({
      packaged,
      resourcesPath: paths.resources,
      env,
      platform: process.platform,
      adhoc: () => adhocBundle !== undefined,
      installed: () => isInstallation(exe),
      store: isFromStore(exe),
    })
    const release = why ? undefined : readRelease(paths.resources)
    if (!release) return switchedOff({ version, state: 'off', why: why ?? 'dev' })

    const log = updateLog(dataFolder)
    const { chooseUpdater } = await import('./choose-updater')
    const { updater, quitForUpdate } = chooseUpdater({ shell, release, adhocBundle, env, log })
    const running = startUpdater({
      updater,
      version,
      isBusy: () => this.busy.isBusy() || this.presenting || Date.now() - this.sentAt < UNUSED_AFTER_MS,
      workingAlone,
      inUse: () =>
        shell
          .windows()
          .some(
            ({ visible, minimized, usedAt }) =>
              visible && !minimized && Date.now() - usedAt < UNUSED_AFTER_MS,
          ),
      quitting: shell.quitting,
      onlyWhenAsked: env.PELMORIA_TEST_STEADY === '1',
      onStatus: this.send,
      log,
      attemptFile: path.join(dataFolder, 'update-attempt.json'),
      quitForUpdate,
      beforeInstall: shell.stop,
      restart: shell.restart,
    })
    shell.onStop(running.stop)
    shell.onStop(() => updater.stop())
    // When handing over to a newer build, do not install: that build replaces this one.
    platform.onWillQuit(() => {
      if (!shell.handedOver) updater.installOnQuit()
    })
    return running
  }

  private announceRequired(): void {
    if (!this.running) return
    this.send(this.running.status())
    void this.running.check()
  }

  private readonly send = (status: UpdateStatus): void =>
    push(this.deps.shell.windows(), UPDATES_CHANNELS, 'onStatus', this.withRequired(status))

  private withRequired(status: UpdateStatus): UpdateStatus {
    return this.required ? { ...status, required: true } : status
  }
}
