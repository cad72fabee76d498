import { randomUUID } from 'node:crypto'
import type { NativeWindow, NativeWindows } from '../../os/native-windows'
import type { ChromiumHost } from '../chromium-host'
import type { Surface, SurfaceEvents } from './surface'

/** A window of its own for a view, where our page cannot hold views. It stays open as long as its tab. */
export async function openWindowSurface(
  { host, screen }: { host: ChromiumHost; screen: NativeWindows },
  events: SurfaceEvents,
): Promise<Surface> {
  host.made.set('/blank-tab.html', { type: 'text/html; charset=utf-8', body: '<!doctype html>' })
  let there = true
  let native: Promise<NativeWindow | undefined> | undefined
  // Found in its turn like our own windows, or it would be taken for the next of them.
  const findNative = () => (native ??= screen.newest(host.processId, () => there).catch(() => undefined))
  const { id, session, closed } = await screen.inTurn(
    () => host.openPlainWindow(`blank-tab.html?${randomUUID()}`),
    findNative,
  )
  void findNative()
  const { browser } = host
  void closed.then(() => {
    there = false
    events.closed()
  })
  session.on('Page.windowOpen', ({ url }) => events.newWindow(url)) // the window itself is closed as a stray
  // A page that was loaded ahead would replace this one, and our connection with it.
  await session.send('Page.setPrerenderingAllowed', { isAllowed: false })
  return {
    id,
    session,
    ownWindow: true,
    show: async () => {},
    raise: async () => {
      await session.send('Page.bringToFront')
      await (await findNative())?.show()
    },
    focus: async () => {},
    reload: () => session.send('Page.reload'),
    withKeys: (press) => press(),
    close: () => browser.send('Target.closeTarget', { targetId: id }),
  }
}
