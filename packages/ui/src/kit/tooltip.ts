/**
 * Gives an element a tooltip; spread it in place of a `title`. A `Button` takes the text as its `title`. A text that
 * the element already shows in full makes no tooltip, so a row that may be cut short can always pass its own.
 */
export const tooltip = (text: string | null | undefined, side?: 'right') =>
  text ? { 'data-tooltip': text, 'data-tooltip-side': side, 'aria-description': text } : {}
