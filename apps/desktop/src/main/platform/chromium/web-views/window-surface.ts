import { randomUUID } from 'node:crypto'
import type { NativeWindow, NativeWindows } from '../../os/native-windows'
import type { ChromiumHost } from '../chromium-host'
import type { ArrivedPage } from '../window-arrivals'
import type { Surface, SurfaceEvents } from './surface'

/** Opens a separate window for a view, where the browser has no view elements. It stays open as long as its tab. */
export async function openWindowSurface(
  { host, screen }: { host: ChromiumHost; screen: NativeWindows },
  events: SurfaceEvents,
): Promise<Surface> {
  host.generatedFiles.set('/blank-tab.html', { type: 'text/html; charset=utf-8', body: '<!doctype html>' })
  let isOpen = true
  let native: Promise<NativeWindow | undefined> | undefined
  // A new window is recognised only if all earlier ones are known, so look this one up as well.
  const findNative = () =>
    (native ??= screen.findNewWindow(host.processId, () => isOpen).catch(() => undefined))
  const page = await screen.openInTurn(
    () => host.openPlainWindow(`blank-tab.html?${randomUUID()}`),
    findNative,
  )
  void findNative()
  void page.closed.then(() => {
    isOpen = false
  })
  return surfaceOf(host, page, events, findNative)
}

/** Pop-ups have no `findNative`, since the browser opened their window and not we. */
async function surfaceOf(
  host: ChromiumHost,
  page: ArrivedPage,
  events: SurfaceEvents,
  findNative?: () => Promise<NativeWindow | undefined>,
): Promise<Surface> {
  const { id, session, closed } = page
  const { browser } = host
  const close = (targetId: string) => browser.send('Target.closeTarget', { targetId })
  void closed.then(() => events.closed())
  /** The addresses of pop-ups that are about to open. */
  const popups: string[] = []
  host.offerWindowsOf(page, (popup) => {
    const url = popups.shift()
    if (url === undefined) return false
    events.newWindow(url, {
      id: popup.id,
      blank: url === 'about:blank',
      open: (popupEvents) => surfaceOf(host, popup, popupEvents),
      refuse: () => void close(popup.id).catch(() => {}), // it may have closed itself
    })
    return true
  })
  // A prerendered page would replace this one, and end our connection.
  await session.send('Page.setPrerenderingAllowed', { isAllowed: false })
  return {
    id,
    session,
    ownWindow: true,
    show: async () => {},
    raise: async () => {
      await session.send('Page.bringToFront')
      await (await findNative?.())?.show()
    },
    focus: async () => {},
    focusIfFree: async () => {},
    reload: () => session.send('Page.reload'),
    withKeys: (press) => press(),
    opensWindow: ({ url, windowFeatures, userGesture }) => {
      const isPopup = url === 'about:blank' || !windowFeatures.includes('toolbar')
      if (isPopup && userGesture) popups.push(url)
      else events.newWindow(url) // opens a tab; `WindowArrivals` closes the browser's window
    },
    close: () => close(id),
  }
}
