const cssVar = (name: string, fallback: string) =>
  getComputedStyle(document.documentElement).getPropertyValue(name).trim() || fallback

/** The page's colours as resolved values, since the terminal view accepts no CSS variables. */
export const themeNow = () => {
  const background = cssVar('--color-background', '#ffffff')
  const foreground = cssVar('--color-foreground', '#1d1d1f')
  return {
    background,
    foreground,
    cursor: foreground,
    cursorAccent: background,
    selectionBackground: cssVar('--color-accent-soft', 'rgba(200, 241, 53, 0.3)'),
  }
}

/** Calls `changed` when the system's dark mode or the chosen theme changes. Returns the unsubscribe function. */
export const onThemeChange = (changed: () => void): (() => void) => {
  const dark = matchMedia('(prefers-color-scheme: dark)')
  const chosen = new MutationObserver(changed)
  dark.addEventListener('change', changed)
  chosen.observe(document.documentElement, { attributeFilter: ['data-theme'] })
  return () => {
    dark.removeEventListener('change', changed)
    chosen.disconnect()
  }
}
