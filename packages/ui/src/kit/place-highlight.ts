/** Slides a highlight to a new position, or shows it there at once when it was hidden. */
export const placeHighlight = (
  highlight: HTMLElement,
  left: number,
  top: number,
  width: number,
  height: number,
) => {
  const shown = 'shown' in highlight.dataset
  highlight.toggleAttribute('data-slides', shown)
  highlight.style.translate = `${left}px ${top}px`
  highlight.style.width = `${width}px`
  highlight.style.height = `${height}px`
  highlight.dataset.shown = ''
}
