// What the pages of cards and of mods do alike with the view that they are given.

const ERROR_MAX = 200

export interface ViewMessage {
  html?: unknown
  css?: unknown
  js?: unknown
  theme?: unknown
}

const text = (value: unknown): string => (typeof value === 'string' ? value : '')

/** Puts theme, styles and markup in place. No script runs yet. */
export const writeView = ({ html, css, theme }: ViewMessage, styleId: string) => {
  for (const [name, value] of Object.entries(theme ?? {})) {
    if (/^--[a-z]+$/.test(name)) document.documentElement.style.setProperty(name, text(value))
  }
  const style = document.getElementById(styleId)
  if (style) style.textContent = text(css)
  document.body.innerHTML = text(html)
}

export const appendScript = (js: unknown) => {
  if (text(js).trim()) document.body.append(Object.assign(document.createElement('script'), { text: js }))
}

/** Gives a function that shows the first failure as a line at the end of the page, and no later one. */
export const failureLine = (lead: string) => {
  let failed = false
  return (what: string | undefined) => {
    if (failed) return
    failed = true
    const line = document.createElement('p')
    line.className = 'pelmoria-error'
    line.textContent = lead + (what || 'script error').slice(0, ERROR_MAX)
    document.body.append(line)
  }
}
