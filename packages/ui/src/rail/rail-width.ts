// The rail's width in pixels while a tab with a `layout` is open, such as the browser or a sheet.

export const FIRST_WIDTH = 520
export const LEAST_WIDTH = 360

/** Limits the width to between the minimum and 70% of the window. */
export const railWidth = (width: number): number =>
  Math.round(Math.max(LEAST_WIDTH, Math.min(width, window.innerWidth * 0.7)))
