// Shared code of the pages for cards and for mods.

const ERROR_MAX = 200

export interface ViewMessage {
  html?: unknown
  css?: unknown
  js?: unknown
  theme?: unknown
}

const text = (value: unknown): string => (typeof value === 'string' ? value : '')

/** Inserts theme, styles and markup. Scripts do not run yet. */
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

/** Returns a function that shows the first error in a line at the end of the page, and ignores later ones. */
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
