/** In a text that is written, a double click on a link selects a word. */
const CONTROL = 'button, a:read-only'

const controlOf = ({ target }: Event) => (target instanceof Element ? target.closest(CONTROL) : null)

/**
 * Whoever double-clicks a button or a link means one click. The second half would take the focus from where the first has
 * put it, close what that has opened, and open a link once more.
 */
export const takeDoubleClicksAsOne = () => {
  let onControl = false
  const pressed = (event: MouseEvent) => {
    if (event.detail < 2) onControl = controlOf(event) !== null
    else if (onControl) event.preventDefault()
  }
  const clicked = (event: MouseEvent) => {
    const control = controlOf(event)
    if (event.detail < 2 || !(control?.ariaExpanded || control?.matches('a'))) return
    event.preventDefault()
    event.stopPropagation()
  }
  addEventListener('mousedown', pressed, { capture: true })
  addEventListener('click', clicked, { capture: true })
}
