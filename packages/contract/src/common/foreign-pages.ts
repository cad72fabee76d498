/** Selects the elements that embed pages which we did not write: a `ForeignFrame`, or a site in the browser tab. */
export const FOREIGN_PAGES = '[data-foreign-frame], controlledframe'
