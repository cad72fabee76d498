/**
 * Switches a dark page to the light theme while text is copied from it. Copied text keeps its colours, and in another
 * program those of the dark theme would appear as dark boxes.
 */
export const copyInLight = () => {
  const root = document.documentElement
  addEventListener('copy', ({ target, defaultPrevented }) => {
    const isPlain = target instanceof HTMLTextAreaElement || target instanceof HTMLInputElement
    if (defaultPrevented || isPlain || getComputedStyle(root).colorScheme !== 'dark') return
    const theme = root.getAttribute('data-theme')
    root.setAttribute('data-theme', 'light')
    // Runs after the browser has copied but before it paints, so nobody sees the light theme.
    requestAnimationFrame(() => {
      if (theme === null) root.removeAttribute('data-theme')
      else root.setAttribute('data-theme', theme)
    })
  })
}
