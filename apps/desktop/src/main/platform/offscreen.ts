export interface OffscreenOptions {
  /** One of the built sandbox pages, by its file name. */
  page: string
  /** Whether the page may fetch this address. The page can never navigate. */
  allow(url: string): boolean
}

/**
 * A page without a window, in a separate browser that stores nothing. It gets no permission, dialog, window or
 * download. An endless script blocks every call, so give each call a time limit; `destroy` always works.
 */
export interface OffscreenPage {
  /** Loads the page again, with a viewport of this size in CSS pixels. */
  load(width: number, height: number): Promise<void>
  /**
   * Evaluates an expression and awaits its value. It shares the page's document, but not the variables of its scripts.
   */
  run<T>(code: string): Promise<T>
  /** A picture of the viewport, one pixel for each CSS pixel. */
  png(): Promise<Buffer>
  /** The page as it looks on screen, on paper of the viewport's size. */
  pdf(): Promise<Buffer>
  destroy(): Promise<void>
}
