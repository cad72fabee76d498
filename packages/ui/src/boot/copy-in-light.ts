/**
 * Copied text keeps its colours. Those of the dark theme would be dark boxes on another program's page, so the page is
 * light while it is copied from.
 */
export const copyInLight = () => {
  const root = document.documentElement
  addEventListener('copy', ({ target, defaultPrevented }) => {
    const isPlain = target instanceof HTMLTextAreaElement || target instanceof HTMLInputElement
    if (defaultPrevented || isPlain || getComputedStyle(root).colorScheme !== 'dark') return
    const theme = root.getAttribute('data-theme')
    root.setAttribute('data-theme', 'light')
    // After the copying, but before the next paint.
    requestAnimationFrame(() => {
      if (theme === null) root.removeAttribute('data-theme')
      else root.setAttribute('data-theme', theme)
    })
  })
}
