import path from 'node:path'
import { srcOf } from '../../frames'

/** Gives the path of the deck's copy of a picture of the design folder, or null. */
export type PictureMapper = (src: string) => string | null

/** What the scan has to tell apart. A string or comment that is never closed reaches to the end. */
const TOKEN = new RegExp(
  [
    /(?<![\w-])url\(\s*(?:"([^"]*)"|'([^']*)'|([^\s"'()]+))\s*\)/,
    /"[^"\\]*(?:\\.[^"\\]*)*"?/,
    /'[^'\\]*(?:\\.[^'\\]*)*'?/,
    /\/\*.*?(?:\*\/|$)/,
    /(?<![\w-])var\(|[()]/,
  ]
    .map(({ source }) => source)
    .join('|'),
  'gis',
)

const decoded = (text: string): string | null => {
  try {
    return decodeURIComponent(text)
  } catch {
    return null
  }
}

/** The new address, for one that names a picture inside the design folder. */
const mappedUrl = (url: string, base: string, mapper: PictureMapper): string | null => {
  if (/^(?:[a-z][a-z0-9+.-]*:|[/\\])/i.test(url)) return null
  const end = url.search(/[?#]|$/)
  const file = decoded(url.slice(0, end))
  const src = file && path.posix.join(base, file)
  const copy = srcOf(src) ? mapper(src) : null
  return copy && copy + url.slice(end)
}

/**
 * Points the pictures of a stylesheet, which lies in the folder `base` of the design folder, at the deck's copies.
 * Addresses inside strings, comments and `var()` stay.
 */
export const rewriteCssUrls = (css: string, base: string, mapper: PictureMapper): string => {
  /** For each open parenthesis: whether it is, or lies in, a `var(`. */
  const open: boolean[] = []
  return css.replace(TOKEN, (token, double?: string, single?: string, bare?: string) => {
    const inVar = open.at(-1) ?? false
    const url = double ?? single ?? bare
    if (url !== undefined) {
      const quote = bare === undefined ? (double === undefined ? "'" : '"') : ''
      const mapped = inVar ? null : mappedUrl(url.trim(), base, mapper)
      return mapped === null ? token : `url(${quote}${mapped}${quote})`
    }
    if (token === ')') open.pop()
    else if (/^(?:var)?\($/i.test(token)) open.push(inVar || token !== '(')
    return token
  })
}
