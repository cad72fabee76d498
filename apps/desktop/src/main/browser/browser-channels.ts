import {
  BROWSER_CHANNELS,
  SAVE_OFFER_CHOICES,
  SAVE_OFFER_NAME_MAX,
  type SaveOfferAnswer,
} from '@pelmoria/contract'
import { type Ipc, serve } from '../bridge/serve'
import { type AppWindow, readRect, type Sender } from '../platform'
import type { BrowserHost } from './browser-host'
import type { ElementPicks } from './element-pick'
import type { VaultCapture } from './login-capture/vault-capture'

interface BrowserChannelDeps {
  ipc: Ipc
  host: BrowserHost
  picks: ElementPicks
  capture: VaultCapture
  win(): AppWindow | null
  windows(): readonly AppWindow[]
}

const isKey = (value: unknown): value is string => typeof value === 'string' && value.length < 200
const isTabId = (value: unknown): value is string => typeof value === 'string' && value.length < 40
const textOrNone = (value: unknown) => (typeof value === 'string' ? value : undefined)

/**
 * Wraps the handler of a request whose first argument is a conversation's key. An invalid key is answered with null.
 */
const requestHandler =
  <Answer>(run: (key: string, ...args: unknown[]) => Answer) =>
  (_sender: Sender, key: unknown, ...args: unknown[]) =>
    isKey(key) ? run(key, ...args) : null

/** Wraps the handler of a one-way message. A message with an invalid key is ignored. */
const messageHandler =
  (run: (key: string, ...args: unknown[]) => void) =>
  (_sender: Sender, key: unknown, ...args: unknown[]): void => {
    if (isKey(key)) run(key, ...args)
  }

/**
 * Runs `reset` whenever the window loads a new document, since that one has not yet reported where it shows the
 * browser.
 */
function resetOnReload(window: AppWindow, watched: WeakSet<AppWindow>, reset: () => void): void {
  if (watched.has(window)) return
  watched.add(window)
  window.on('reloaded', reset)
}

const saveOfferHandler =
  (capture: VaultCapture, host: BrowserHost) =>
  (_sender: Sender, key: unknown, id: unknown, chosen: unknown, name: unknown): SaveOfferAnswer => {
    const choice = SAVE_OFFER_CHOICES.find((known) => known === chosen)
    if (!isKey(key) || typeof id !== 'string' || !choice) return { ok: false }
    const validName = typeof name === 'string' && name.length <= SAVE_OFFER_NAME_MAX
    const answer = capture.answer(key, id, choice, validName ? name : undefined)
    if (answer.ok) host.focusFront(key)
    return answer
  }

export function registerBrowserChannels({
  ipc,
  host,
  picks,
  capture,
  win,
  windows,
}: BrowserChannelDeps): void {
  const watched = new WeakSet<AppWindow>()
  serve(
    ipc,
    BROWSER_CHANNELS,
    { from: windows },
    {
      open: requestHandler((key, url) => host.open(key, textOrNone(url))),
      navigate: requestHandler((key, url) => (typeof url === 'string' ? host.navigate(key, url) : null)),
      setBounds: ({ window }, key, rect) => {
        if (!isKey(key)) return
        resetOnReload(window, watched, () => host.reset())
        host.setBounds(key, readRect(rect) ?? null)
      },
      back: messageHandler((key) => host.back(key)),
      forward: messageHandler((key) => host.forward(key)),
      reload: messageHandler((key) => host.reload(key)),
      pick: requestHandler((key) => (host.has(key) ? picks.pick(key, host.contents(key)) : null)),
      cancelPick: messageHandler((key) => picks.cancel(key)),
      newTab: requestHandler((key, url) => host.newTab(key, textOrNone(url))),
      selectTab: requestHandler((key, id) => (isTabId(id) ? host.selectTab(key, id) : null)),
      closeTab: requestHandler((key, id) => (isTabId(id) ? host.askToClose(key, id) : null)),
      micKeys: () => host.micKeys(),
      saveOffer: { from: win, refused: () => ({ ok: false }), run: saveOfferHandler(capture, host) },
      answer: messageHandler((key, id, yes, text) =>
        host.answer(key, Number(id), yes === true, textOrNone(text)),
      ),
    },
  )
}
