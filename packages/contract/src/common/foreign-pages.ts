/** The elements of a window that hold a page of somebody else: a `ForeignFrame`, or a site in the browser tab. */
export const FOREIGN_PAGES = '[data-foreign-frame], controlledframe'
