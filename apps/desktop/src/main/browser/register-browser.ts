import { existsSync } from 'node:fs'
import { BROWSER_CHANNELS, DOWNLOADS_CHANNELS } from '@pelmoria/contract'
import { push } from '../bridge/serve'
import type { AppWindow, DesktopPlatform, Download } from '../platform'
import { registerBrowserChannels } from './browser-channels'
import { BrowserHost } from './browser-host'
import { downloadGate } from './download-gate'
import { ElementPicks } from './element-pick'
import { AI_RECENT_MS, VaultCapture, type VaultCaptureDeps } from './login-capture/vault-capture'
import { registerMeetingTab } from './meeting-tab'
import { denyPermissions } from './permissions'
import { askDownload, askMic, showDownloadFailed } from './questions'
import type { FilledSecrets } from './tools/filled-secrets'

/** One browser profile for all conversations. Its cookies and sign-ins survive a restart. */
const PARTITION = 'persist:pelmoria-browser'

interface BrowserDeps extends Pick<VaultCaptureDeps, 'vault'> {
  platform: DesktopPlatform
  filled: FilledSecrets
  win(): AppWindow | null
  windows(): readonly AppWindow[]
}

/**
 * Builds the embedded browser with its permission rules, downloads and channels. No page runs until the first one is
 * opened.
 */
export function registerBrowser({ platform, filled, vault, win, windows }: BrowserDeps): BrowserHost {
  const { permit, micHeld } = denyPermissions({
    askMic: (url) => askMic(platform, url),
    onMicChange: (page) => host.micChanged(page),
  })
  const gate = downloadGate({
    ask: (name, site) => askDownload(platform, name, site),
    conversationOf: (page) => host.keyOf(page),
    dir: () => platform.paths.downloads,
    exists: existsSync,
  })
  const onDownload = (download: Download) => {
    const saving = gate(download)
    host.trackDownload(saving)
    if (download.page) host.closeIfEmpty(download.page)
    saving.then(
      (saved) =>
        saved &&
        push(windows().find(({ focused }) => focused) ?? win(), DOWNLOADS_CHANNELS, 'onSaved', saved),
      (error: unknown) => {
        console.error('[pelmoria] a download failed:', error)
        return showDownloadFailed(platform, download.name)
      },
    )
  }
  const views = platform.webViews(win, { partition: PARTITION, permit, onDownload })

  const capture = new VaultCapture({
    vault,
    filledByVault: (key, password) => filled.filledByVault(key, password),
    emit: (key) => host.emitState(key),
    isFront: (key, page) => host.isFront(key, page),
    aiDriving: (key) => host.aiRecently(key, AI_RECENT_MS),
  })
  const host: BrowserHost = new BrowserHost({
    createView: () => views.create(),
    emit: (state) => push(win(), BROWSER_CHANNELS, 'onState', state),
    onTab: (key, page) => capture.watch(key, page),
    saveOffer: (key, front) => capture.offerFor(key, front),
    micHeld,
  })
  registerBrowserChannels({ ipc: platform, host, picks: new ElementPicks(filled), capture, win, windows })
  registerMeetingTab(platform, win, () => host.meetTab())
  // Runs before the windows close: the host would open a new tab for each one that closes with its window.
  platform.onBeforeQuit(() => host.shutdown())
  return host
}
