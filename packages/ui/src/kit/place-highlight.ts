/** Slides a highlight to a place, or lets it appear there when it was hidden. */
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
