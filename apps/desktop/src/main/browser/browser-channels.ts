import { BROWSER_CHANNELS, fields } from '@pelmoria/contract'
import { type Ipc, serve } from '../bridge/serve'
import type { AppWindow, Rect, Sender } from '../platform'
import type { BrowserHost } from './browser-host'

interface BrowserChannelDeps {
  ipc: Ipc
  host: BrowserHost
  win(): AppWindow | null
  windows(): readonly AppWindow[]
}

const isKey = (value: unknown): value is string => typeof value === 'string' && value.length < 200
const isTabId = (value: unknown): value is string => typeof value === 'string' && value.length < 40
const textOrNone = (value: unknown) => (typeof value === 'string' ? value : undefined)

const readRect = (value: unknown): Rect | null => {
  const { x, y, width, height } = fields(value)
  return [x, y, width, height].every(Number.isFinite) ? ({ x, y, width, height } as Rect) : null
}

/** The handler of a request whose first argument is a conversation's key; null answers a bad one. */
const asked =
  <Answer>(run: (key: string, ...args: unknown[]) => Answer) =>
  (_sender: Sender, key: unknown, ...args: unknown[]) =>
    isKey(key) ? run(key, ...args) : null

const told =
  (run: (key: string, ...args: unknown[]) => void) =>
  (_sender: Sender, key: unknown, ...args: unknown[]): void => {
    if (isKey(key)) run(key, ...args)
  }

/** Runs `reset` whenever the window gets a new document, which knows nothing of the last one's rectangles. */
function resetOnReload(window: AppWindow, watched: WeakSet<AppWindow>, reset: () => void): void {
  if (watched.has(window)) return
  watched.add(window)
  window.on('reloaded', reset)
}

const notBuilt = (what: string) => (): never => {
  throw new Error(`${what} is not built yet`)
}

export function registerBrowserChannels({ ipc, host, win, windows }: BrowserChannelDeps): void {
  const watched = new WeakSet<AppWindow>()
  serve(
    ipc,
    BROWSER_CHANNELS,
    { from: windows },
    {
      open: asked((key, url) => host.open(key, textOrNone(url))),
      navigate: asked((key, url) => (typeof url === 'string' ? host.navigate(key, url) : null)),
      setBounds: ({ window }, key, rect) => {
        if (!isKey(key)) return
        resetOnReload(window, watched, () => host.reset())
        host.setBounds(key, readRect(rect))
      },
      back: told((key) => host.back(key)),
      forward: told((key) => host.forward(key)),
      reload: told((key) => host.reload(key)),
      pick: notBuilt('picking an element'),
      cancelPick: notBuilt('picking an element'),
      newTab: asked((key, url) => host.newTab(key, textOrNone(url))),
      selectTab: asked((key, id) => (isTabId(id) ? host.selectTab(key, id) : null)),
      closeTab: asked((key, id) => (isTabId(id) ? host.closeTab(key, id) : null)),
      micKeys: () => host.micKeys(),
      saveOffer: { from: win, refused: () => ({ ok: false }), run: notBuilt('saving a login') },
      answer: told((key, id, yes, text) => host.answer(key, Number(id), yes === true, textOrNone(text))),
    },
  )
}
