/** A conversation's browser, as the rail draws it. Without a page, addresses, titles and tab ids are empty texts. */
export interface BrowserState {
  sessionKey: string
  tabs: BrowserTabState[]
  /** The tab in front. `url`, `title`, `loading` and the two history flags are its own. */
  activeTab: string
  aiTab: string
  url: string
  title: string
  loading: boolean
  canGoBack: boolean
  canGoForward: boolean
  aiActive: boolean
  /** One of the tabs may use the microphone. */
  mic: boolean
  saveOffer?: LoginSaveOffer
  /** The front tab's page is in a window of its own, since this browser program cannot embed it. */
  ownWindow?: true
  /** A page stands still until this is answered. */
  question?: PageQuestion & { inFront: boolean }
  /** Only in the push that asks the rail to open: pixels by which it is to grow, or to shrink when negative. */
  railGrow?: number
}

export interface BrowserTabState {
  id: string
  url: string
  title: string
  loading: boolean
}

/** A page's `alert`, `confirm` or `prompt`, or its wish not to be left. */
export interface PageQuestion {
  id: number
  kind: 'alert' | 'confirm' | 'prompt' | 'beforeunload'
  /** Origin of the page or frame that asks; empty when it has none. */
  site: string
  message: string
  /** What the field of a `prompt` starts with. */
  suggested: string
}

/** A sign-in that the person typed. Its password stays in the shell. */
export interface LoginSaveOffer {
  id: string
  origin: string
  username: string
  /** A kept login is to get the new password. */
  update: boolean
  name: string
}

export const SAVE_OFFER_CHOICES = ['save', 'never', 'dismiss'] as const
export type SaveOfferChoice = (typeof SAVE_OFFER_CHOICES)[number]

/** The longest name under which an offered login can be saved. */
export const SAVE_OFFER_NAME_MAX = 40

export interface SaveOfferAnswer {
  ok: boolean
  why?: string
}

/** An element that the person pointed at, to be sent with the next message. */
export interface PickedElement {
  url: string
  title: string
  tag: string
  selector: string
  text: string
  html: string
  image: { mediaType: 'image/png'; data: string } | null
}
