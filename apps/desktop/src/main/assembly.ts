import { homedir } from 'node:os'
import path from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import type { Engine, EngineWorld } from '@pelmoria/engine'
import { startAppMirror } from './app-mirror/start-app-mirror'
import { withEarlySetupStatus } from './bridge/early-setup-status'
import { registerIpc } from './bridge/engine-bridge'
import { registerOtherPcsIpc } from './bridge/other-pcs-channels'
import { registerShellIpc } from './bridge/shell-channels'
import { registerBrowser } from './browser/register-browser'
import { registerSelfPick } from './browser/self-pick'
import { FilledSecrets } from './browser/tools/filled-secrets'
import { pruneCompileCache } from './compile-cache'
import { startDesktopControl } from './desktop-control'
import { googleSettings } from './google-settings'
import { harnessDeps } from './harness-deps'
import { meetingDeps } from './meeting-deps'
import { startShellNotices, Whereabouts } from './notices'
import { machineId, returnFreedMemory, spawnPty } from './platform'
import { installDaemon, openPopupSocket } from './popup-socket'
import { originVariable } from './remote/cloud/config'
import { githubSettings, loadRemoteHost } from './remote/load-remote-host'
import type { Shell } from './shell'
import { registerSlidesIpc } from './slides-export/slides-channels'
import { Updates } from './updater/updates'
import { clipboardCopy } from './vault/clipboard-copy'
import { startHangWatch } from './watchdog'
import { createWindow } from './windows/main-window'
import { registerPanelIpc } from './windows/panel-channels'
import { createTray } from './windows/tray'

export interface StartUp {
  shell: Shell
  dataFolder: string
  /** Replaces parts of the engine's outside world, such as the clock; the rest is the real PC. */
  world?: Partial<EngineWorld>
}

/** The page needs this long to show the chat. Work that starts earlier would delay it. */
const PAGE_FIRST_MS = 500

/**
 * Builds the application, from top to bottom. Each service is made in its own file from the values above it. An error
 * here ends the start; optional services catch their own errors.
 */
export const assemble = async (
  { shell, dataFolder, world }: StartUp,
  browser: Promise<void>,
): Promise<Engine> => {
  const { platform, panels, win, windows, open, quit, quitting } = shell

  returnFreedMemory()

  // Services that the engine depends on.
  const daemonInstalled = installDaemon(platform)
  const machine = machineId()
  const { sealer, clipboard } = platform
  const copier = clipboardCopy({ clipboard })
  shell.onStop(copier.clear)
  const desktopControl = startDesktopControl({
    platform,
    secretOnClipboard: copier.recent,
    engine: () => engine,
  })
  const updates = new Updates({ shell, dataFolder })
  const remoteLoaded = loadRemoteHost({
    platform,
    dataDir: dataFolder,
    onUpdateRequired: updates.updateRequired,
    network: world?.network,
  })
  remoteLoaded.catch(() => {}) // no unhandled rejection if it fails before the "await" below
  const person = new Whereabouts()
  const notices = startShellNotices({
    shell,
    dataDir: dataFolder,
    engine: () => engine,
    remote: remoteLoaded,
    person,
  })
  const filled = new FilledSecrets()
  const browserHost = registerBrowser({ platform, filled, vault: () => engine.vaultCapture, win, windows })

  // The engine. A static import of its code would delay the start of the browser.
  const {
    createEngine,
    pcIdFor,
    readGoogleClient,
    safeStorageCardKeys,
    safeStorageGithubToken,
    safeStorageVault,
  } = await import('@pelmoria/engine')
  openPopupSocket(platform) // it writes to the disk, so it runs while the browser starts
  const { startAgentBrowser } = await import('./browser/agent-browser')
  const agentBrowser = await startAgentBrowser({ host: browserHost, filled, engine: () => engine })
  await daemonInstalled
  const remote = await remoteLoaded
  const google = googleSettings(platform)
  const engine: Engine = createEngine({
    dataDir: dataFolder,
    pcId: pcIdFor(dataFolder),
    deps: {
      machineId: await machine,
      openUrl: (url) => platform.openExternal(url),
      spawnPty,
      notify: notices.notify,
      waiting: notices.waiting,
      nudge: notices.nudge,
      vault: { sealer, copy: copier.copy, onClipboard: copier.recent },
      browser: agentBrowser,
      imageKeys: safeStorageVault(path.join(dataFolder, 'image-keys.json'), sealer),
      imageCredits: remote?.imageCredits,
      imageProviders: platform.packaged ? undefined : originVariable(process.env, 'PELMORIA_IMAGE_PROVIDERS'),
      cardKeys: safeStorageCardKeys(path.join(dataFolder, 'cards-ocr.json'), sealer),
      cardOcrOrigin: platform.packaged ? undefined : originVariable(process.env, 'PELMORIA_CARD_OCR_ORIGIN'),
      desktop: desktopControl.desktop,
      remoteHost: remote,
      roomServer: remote?.rooms,
      pcJobs: remote?.pcJobs,
      githubOAuth: {
        ...githubSettings(platform.packaged),
        vault: safeStorageGithubToken(path.join(dataFolder, 'github-oauth.json'), sealer),
      },
      googleClient: readGoogleClient(google.clientFile),
      googleOrigin: google.origin,
      ...harnessDeps(platform),
      ...meetingDeps(platform),
      blenderScript: path.join(platform.paths.resources, 'blender', 'pelmoria_blender.py'),
      imageWorkerScript: path.join(platform.paths.resources, 'image-worker', 'worker.py'),
      pixelWorkerPath: path.join(platform.paths.resources, 'pixel-worker.mjs'),
      requestMicrophoneAccess: () => platform.requestMicrophoneAccess(),
      ...world,
    },
  })
  remote?.setEngine(person.engineSettingAway(engine, true))
  shell.onStop(() => engine.flush()) // save first: at a shutdown the system may not wait for the other callbacks
  shell.onStop(() => remote?.stop())
  shell.onStop(() => shell.savePages().then(() => engine.stop()))
  engine.onEvent(notices.onEvent)
  if (remote) notices.attachRooms(remote.rooms)
  engine.onEvent(updates.onEvent)
  engine.onEvent((event) => event.type === 'session.removed' && agentBrowser.forget(event.key))
  engine.onEvent(desktopControl.onEvent)

  // Channels: all are registered before the first page loads.
  // Nobody waits for the window of a background launch, so the setup checks need not start early there.
  const forPages = shell.background ? engine : withEarlySetupStatus(engine)
  registerIpc({ ipc: platform, engine: person.engineSettingAway(forPages, false), windows })
  registerPanelIpc({ ipc: platform, panels, win, windows })
  registerSelfPick({ ipc: platform, win, email: () => remote?.authStatus().email ?? null })
  registerOtherPcsIpc({ ipc: platform, pcs: remote?.otherPcs, onEvent: remote?.onOtherPcs, win })
  registerShellIpc({ platform, windows, projectsFolder: path.join(homedir(), 'pelmoria', 'projects') })
  registerSlidesIpc({
    platform,
    engine,
    win,
    windows,
    onShow: (presenter) => {
      updates.presenting = presenter !== null
      // Without a separate audience window, the audience sees this screen, and so the pop-up's cards.
      notices.popup.setHidden(presenter?.focused === true && !panels.hasAudience)
    },
  })
  startAppMirror({ platform, upstream: desktopControl.upstream, win })

  const worksAlone = () => engine.workingAlone() || browserHost.working
  const isWorking = () => updates.isWorking || worksAlone()
  const tray = createTray({ platform, win, isWorking, open, quit })
  await browser
  await shell.openFirst(() =>
    createWindow({
      platform,
      tray,
      panels,
      quitting,
      hidden: shell.hidden,
      onClosed: notices.windowClosed,
      onFocus: (focused) => {
        remote?.setFocused(focused)
        if (focused) notices.popup.recheck()
      },
    }),
  )

  // Work that can wait until the window shows the chat.
  await pause(PAGE_FIRST_MS)
  if (quitting()) return engine
  startHangWatch(platform, dataFolder)
  desktopControl.loadTools()
  await engine.start().catch((error: unknown) => console.error('[pelmoria] engine start failed', error))
  await remote
    ?.start(engine.copyId)
    .catch((error: unknown) => console.error('[pelmoria] remote start failed', error))
  await updates
    .start(worksAlone)
    .catch((error: unknown) => console.error('[pelmoria] updater start failed', error))
  await pruneCompileCache(dataFolder).catch(() => {}) // old files only take up disk space

  return engine
}
