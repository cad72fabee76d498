import type { BrowserState, PickedElement, SaveOfferAnswer, SaveOfferChoice } from '../browser'
import type { Channels } from './channels'

/** In CSS pixels of the main window's page. */
export interface BrowserBounds {
  x: number
  y: number
  width: number
  height: number
}

/** The embedded browser. `key` is the conversation's key; an unknown key or tab returns null. */
export interface ShellBrowser {
  /** Creates the conversation's first tab if it has none. */
  open(key: string, url?: string): Promise<BrowserState | null>
  navigate(key: string, url: string): Promise<BrowserState | null>
  /** Where to show the visible tab; null hides it. */
  setBounds(key: string, rect: BrowserBounds | null): void
  back(key: string): void
  forward(key: string): void
  reload(key: string): void
  pick(key: string): Promise<PickedElement | null>
  cancelPick(key: string): void
  newTab(key: string, url?: string): Promise<BrowserState | null>
  selectTab(key: string, id: string): Promise<BrowserState | null>
  closeTab(key: string, id: string): Promise<BrowserState | null>
  /** Keys of the conversations with a tab that may use the microphone. */
  micKeys(): Promise<string[]>
  saveOffer(key: string, id: string, choice: SaveOfferChoice, name?: string): Promise<SaveOfferAnswer>
  /** Answers the page's dialog, the `question` of the state. */
  answer(key: string, id: number, yes: boolean, text?: string): void
  onState(listener: (state: BrowserState) => void): () => void
}

export const BROWSER_CHANNELS: Channels<ShellBrowser> = {
  open: ['request', 'browser:open'],
  navigate: ['request', 'browser:navigate'],
  setBounds: ['message', 'browser:setBounds'],
  back: ['message', 'browser:back'],
  forward: ['message', 'browser:forward'],
  reload: ['message', 'browser:reload'],
  pick: ['request', 'browser:pick'],
  cancelPick: ['message', 'browser:cancelPick'],
  newTab: ['request', 'browser:newTab'],
  selectTab: ['request', 'browser:selectTab'],
  closeTab: ['request', 'browser:closeTab'],
  micKeys: ['request', 'browser:micKeys'],
  saveOffer: ['request', 'browser:saveOffer'],
  answer: ['message', 'browser:answer'],
  onState: ['push', 'browser:state'],
}
