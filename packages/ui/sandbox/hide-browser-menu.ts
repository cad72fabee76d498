/**
 * Hides the browser's context menu except in text fields and on selected text, as the window around this frame does.
 */
export const hideBrowserMenu = () =>
  addEventListener('contextmenu', (event) => {
    const [target] = event.composedPath()
    const inField = target instanceof Element && target.matches(':read-write')
    if (!inField && getSelection()?.isCollapsed) event.preventDefault()
  })
