import type { KeyPress } from '@pelmoria/contract'

/** Types for the parts of a page's globals that these scripts use. The process is compiled without the DOM types. */
export interface Page {
  document: PageDocument
  location: { href: string }
  navigator: { userActivation: { isActive: boolean } }
  navigation: { addEventListener(event: 'navigate', run: (event: NavigateEvent) => void): void }
  getSelection(): { isCollapsed: boolean; containsNode(node: unknown, partly: boolean): boolean } | null
  HTMLMediaElement: { prototype: { play(this: Media): Promise<void> } }
  AudioNode: {
    prototype: Record<
      'connect' | 'disconnect',
      (this: { context: PageAudioContext }, ...args: unknown[]) => unknown
    >
  }
  MutationObserver: new (run: () => void) => { observe(node: object, options: object): void }
  open(url?: string): null
  reportError(error: unknown): void
  addEventListener(event: string, run: (event: PageEvent) => void, capture?: boolean): void
}

interface PageDocument {
  title: string
  visibilityState: string
  activeElement: { matches(selector: string): boolean } | null
  head: { append(element: object): void }
  createElement(name: string): object
  hasFocus(): boolean
  addEventListener(event: string, run: () => void): void
}

export interface Media {
  muted: boolean
  addEventListener(event: string, run: () => void): void
}

export interface PageAudioContext {
  destination: object
  createGain(): Gain
}

export interface Gain {
  context: PageAudioContext
  gain: { value: number }
}

interface NavigateEvent {
  destination: { url: string; sameDocument: boolean }
  downloadRequest: string | null
  preventDefault(): void
}

export interface PageEvent extends KeyPress {
  target: unknown
  button: number
  shiftKey: boolean
  defaultPrevented: boolean
  composedPath(): { tagName?: string; href?: unknown; target?: string; matches?(selector: string): boolean }[]
  preventDefault(): void
}
