/**
 * Switches a dark page to the light theme while text is copied from it. The text keeps its colours, and on another
 * program's page those of the dark theme would be dark boxes.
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
