import type { Rect, WebView } from '../platform'

export interface StripTab {
  id: string
  view: WebView
  /** The id of the tab whose page opened this one. */
  opener?: string
  /** Opened as a pop-up: its opener can script it and may wait for it to close. */
  popup?: boolean
}

/** The tabs of one conversation. There is always at least one. */
export class TabStrip {
  readonly tabs: StripTab[]
  /** The id of the AI's tab. */
  ai: string | null = null
  /** Null while the conversation's browser is not on screen. */
  bounds: Rect | null = null

  constructor(public front: StripTab) {
    this.tabs = [front]
  }

  find(id: string | null | undefined): StripTab | undefined {
    return this.tabs.find((tab) => tab.id === id)
  }

  add(tab: StripTab): this {
    this.tabs.push(tab)
    this.front = tab
    return this
  }

  /** Not to be called for the only tab. */
  remove(tab: StripTab): void {
    const place = this.tabs.indexOf(tab)
    this.tabs.splice(place, 1)
    const opener = this.find(tab.opener)
    if (this.front === tab) this.front = (tab.popup && opener) || this.tabs[place] || this.tabs.at(-1) || tab
    if (this.ai === tab.id) this.ai = opener?.id ?? null
  }

  /** Returns the AI's tab. If the AI has none, it gets the front tab. */
  takeAiTab(): StripTab {
    const tab = this.find(this.ai) ?? this.front
    this.ai = tab.id
    return tab
  }

  /** Places the front tab's view, hides the others, and keeps the AI's page drawn while the AI works. */
  placeViews(aiActive: boolean): void {
    for (const tab of this.tabs) {
      tab.view.place(tab === this.front ? this.bounds : null)
      tab.view.keepDrawn(aiActive && tab.id === this.ai)
    }
  }
}
