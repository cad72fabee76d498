/**
 * Props for a tooltip; spread them in place of a `title`. A `Button` takes the text as its `title`. No tooltip appears
 * while the element shows the whole text, so a row that may be cut short can always pass its text.
 */
export const tooltip = (text: string | null | undefined, side?: 'right') =>
  text ? { 'data-tooltip': text, 'data-tooltip-side': side, 'aria-description': text } : {}
