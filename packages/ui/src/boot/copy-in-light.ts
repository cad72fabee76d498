/** What is copied takes its colours along. Those of the dark would stand as dark boxes on another program's page. */
export const copyInLight = () => {
  const root = document.documentElement
  addEventListener('copy', ({ target, defaultPrevented }) => {
    const isPlain = target instanceof HTMLTextAreaElement || target instanceof HTMLInputElement
    if (defaultPrevented || isPlain || getComputedStyle(root).colorScheme !== 'dark') return
    const theme = root.getAttribute('data-theme')
    root.setAttribute('data-theme', 'light')
    // After the copying, yet before the page is painted.
    requestAnimationFrame(() => {
      if (theme === null) root.removeAttribute('data-theme')
      else root.setAttribute('data-theme', theme)
    })
  })
}
