import path from 'node:path'
import { srcOf } from '../../frames'

/** Returns the path of the deck's copy of a picture from the design folder, or null. */
export type PictureMapper = (src: string) => string | null

/** The tokens of a stylesheet that matter here. An unclosed string or comment reaches to the end. */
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

/** The new address for a picture inside the design folder; null for any other. */
const mappedUrl = (url: string, base: string, mapper: PictureMapper): string | null => {
  if (/^(?:[a-z][a-z0-9+.-]*:|[/\\])/i.test(url)) return null
  const end = url.search(/[?#]|$/)
  const file = decoded(url.slice(0, end))
  const src = file && path.posix.join(base, file)
  const copy = srcOf(src) ? mapper(src) : null
  return copy && copy + url.slice(end)
}

/**
 * Replaces the pictures of a stylesheet by the deck's copies. `base` is the stylesheet's folder in the design folder.
 * Leaves strings, comments and `var()` alone.
 */
export const rewriteCssUrls = (css: string, base: string, mapper: PictureMapper): string => {
  /** For each open parenthesis: whether it is a `var(`, or inside one. */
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
