/** A conversation's browser, as the side panel draws it. Without a page, addresses, titles and tab ids are "". */
export interface BrowserState {
  sessionKey: string
  tabs: BrowserTabState[]
  /** The id of the visible tab. `url`, `title`, `loading` and the two history flags describe that tab. */
  activeTab: string
  aiTab: string
  url: string
  title: string
  loading: boolean
  canGoBack: boolean
  canGoForward: boolean
  aiActive: boolean
  /** A tab of this conversation may use the microphone. */
  mic: boolean
  saveOffer?: LoginSaveOffer
  /** The visible tab's page has a window of its own, since this browser program cannot embed it. */
  ownWindow?: true
  /** A page's dialog. The page is blocked until the person answers. */
  question?: PageQuestion & { inFront: boolean }
  /** Set only in the event that opens the side panel: the change of its width in pixels, which may be negative. */
  railGrow?: number
}

export interface BrowserTabState {
  id: string
  url: string
  title: string
  loading: boolean
}

/** A page's `alert`, `confirm` or `prompt`, or its `beforeunload` question. The person answers it. */
export interface PageQuestion {
  id: number
  kind: 'alert' | 'confirm' | 'prompt' | 'beforeunload'
  /** Origin of the page or frame that asks; "" when it has none. */
  site: string
  message: string
  /** The default text of a `prompt`. */
  suggested: string
}

/** An offer to save the login that the person just typed. Its password stays in the desktop process. */
export interface LoginSaveOffer {
  id: string
  origin: string
  username: string
  /** The vault has this login already, and would get the new password. */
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
