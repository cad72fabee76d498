/** Null for anything but an absolute address. */
export const parseUrl = (text: string): URL | null => {
  try {
    return new URL(text)
  } catch {
    return null
  }
}

/** Normalises the site of a login; null unless the text is exactly an https origin. */
export const loginOrigin = (text: string): string | null => {
  const url = /[?#]/.test(text) ? null : parseUrl(text.trim())
  if (url?.protocol !== 'https:' || url.hostname.endsWith('.')) return null
  return url.username === '' && url.password === '' && url.pathname === '/' ? url.origin : null
}

export const isLoginOrigin = (origin: string): boolean => loginOrigin(origin) === origin

/** An unused name for a new login, derived from its site's host. */
export const suggestName = (origin: string, taken: ReadonlySet<string>): string => {
  const host = parseUrl(origin)?.hostname.toLowerCase() ?? ''
  const base =
    host
      .replace(/[^a-z0-9]+/g, '-')
      .replace(/^-/, '')
      .slice(0, 36)
      .replace(/-$/, '') || 'login'
  let name = base
  for (let count = 2; taken.has(name); count++) name = `${base}-${count}`
  return name
}
