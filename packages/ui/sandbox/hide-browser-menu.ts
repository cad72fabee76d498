/** As in the window around this frame, the browser's menu on a right click stays only in fields and on chosen text. */
export const hideBrowserMenu = () =>
  addEventListener('contextmenu', (event) => {
    const [target] = event.composedPath()
    const inField = target instanceof Element && target.matches(':read-write')
    if (!inField && getSelection()?.isCollapsed) event.preventDefault()
  })
