export interface OffscreenOptions {
  /** One of the built sandbox pages, by its file name. */
  page: string
  /** Whether the page may fetch this address. It can never leave for another one. */
  allow(url: string): boolean
}

/**
 * A page that nobody sees, in a browser of its own that keeps nothing. It gets no permission, dialog, window or
 * download. A script that loops keeps every call waiting, so give each a time limit; `destroy` ends it in any case.
 */
export interface OffscreenPage {
  /** Loads the page afresh, with a viewport of this size in CSS pixels. */
  load(width: number, height: number): Promise<void>
  /** The awaited value of an expression. It shares the page's document, but none of its scripts' variables. */
  run<T>(code: string): Promise<T>
  /** The viewport, one pixel for each CSS pixel. */
  png(): Promise<Buffer>
  /** Printed as on screen, on paper of the viewport's size. */
  pdf(): Promise<Buffer>
  destroy(): Promise<void>
}
