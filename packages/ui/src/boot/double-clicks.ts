const buttonOf = ({ target }: Event) => (target instanceof Element ? target.closest('button') : null)

/**
 * Whoever double-clicks a button means one click. The second half would take the focus from where the first has put it,
 * and close what that has opened.
 */
export const takeDoubleClicksAsOne = () => {
  let onButton = false
  const pressed = (event: MouseEvent) => {
    if (event.detail < 2) onButton = buttonOf(event) !== null
    else if (onButton) event.preventDefault()
  }
  const clicked = (event: MouseEvent) => {
    if (event.detail < 2 || !buttonOf(event)?.ariaExpanded) return
    event.preventDefault()
    event.stopPropagation()
  }
  addEventListener('mousedown', pressed, { capture: true })
  addEventListener('click', clicked, { capture: true })
}
