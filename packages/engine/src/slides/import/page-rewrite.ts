/*
 * Rewrites the HTML of a canvas page so that its pictures, theme and design tokens are found from
 * a deck's folder. It edits the text with patterns instead of writing out a parsed page, so
 * everything it does not change keeps its bytes. `rewrite` maps the pictures first and the links
 * second, so the CSS of an inlined theme is mapped once, from its own folder.
 */
import { THEME_FILE, THEMES_DIR } from '@pelmoria/contract'
import { type DefaultTreeAdapterTypes as Dom, parseFragment } from 'parse5'
import { replaceLinks, styleElement, themeNameOf } from '../../frames'
import { type PictureMapper, rewriteCssUrls } from './css-urls'

const STYLE_ELEMENT = /(<style(?:\s[^<>]*)?>)(.*?)(<\/style|$)/gis
/**
 * Quoted values are matched whole, so the ">" in `id=">"` does not end the tag.
 */
const START_TAG = /<([a-z][^\s/<>]*)[\s/](?:[^"'<>]|"[^"]*"|'[^']*')*>/gi
/**
 * The name must follow a space, quote or slash. `data-style` is therefore read as one name and not
 * taken for `style`.
 */
const QUOTED_ATTRIBUTE = /(?<![^\s"'/])([^\s"'=/<>]+)(\s*=\s*)(?:"([^"]*)"|'([^']*)')/g
const TOKENS_HREF = '../design-system/tokens.css'

const decodedAttribute = (value: string, quote: string): string => {
  if (!value.includes('&')) return value
  const [element] = parseFragment(`<i a=${quote}${value}${quote}>`).childNodes as Dom.Element[]
  return element?.attrs[0]?.value ?? value
}

const encodedAttribute = (value: string, quote: string): string =>
  value.replaceAll('&', '&amp;').replaceAll(quote, quote === '"' ? '&quot;' : '&#39;')

/** Calls `replace` with the decoded value of each quoted attribute of this name. Unchanged values keep their bytes. */
const replaceAttribute = (
  html: string,
  wanted: string,
  replace: (value: string, tag: string) => string | null,
): string =>
  html.replace(START_TAG, (startTag, tag: string) =>
    startTag.replace(QUOTED_ATTRIBUTE, (whole, name: string, equals: string, double, single) => {
      if (name.toLowerCase() !== wanted) return whole
      // An empty value in double quotes gives '' and not undefined, so this still finds the right
      // quote.
      const quote = double === undefined ? "'" : '"'
      const value = decodedAttribute(double ?? single, quote)
      const next = replace(value, tag.toLowerCase()) ?? value
      return next === value ? whole : `${name}${equals}${quote}${encodedAttribute(next, quote)}${quote}`
    }),
  )

const withDeckPictures = (html: string, mapper: PictureMapper): string => {
  const css = (text: string) => rewriteCssUrls(text, '', mapper)
  const sheets = html.replace(STYLE_ELEMENT, (_, start, text, end) => start + css(text) + end)
  const styled = replaceAttribute(sheets, 'style', css)
  return replaceAttribute(styled, 'src', (src, tag) => (tag === 'img' ? mapper(src) : null))
}

/** The name of the first canvas theme that the page links. */
export const firstTheme = (html: string): string | null => {
  let first: string | null = null
  replaceLinks(html, (href) => {
    first ??= themeNameOf(href)
    return null
  })
  return first
}

/** Converts a page of the design canvas for a deck's folder. A deck has only one theme, so other themes are inlined. */
export const rewrite = (
  html: string,
  deckTheme: string | null,
  readTheme: (name: string) => string | null,
  mapper: PictureMapper,
): string => {
  const inlined = new Set<string>()
  return replaceLinks(withDeckPictures(html, mapper), (href, withHref) => {
    // A deck's folder is one level deeper than the canvas.
    if (href === TOKENS_HREF) return withHref(`../${TOKENS_HREF}`)
    const name = themeNameOf(href)
    if (name === null) return null
    if (name === deckTheme) return withHref(THEME_FILE)
    // The first link to this theme already became a style element, so a repeated link is dropped.
    if (inlined.has(name)) return ''
    const css = readTheme(name)
    if (css === null) return null
    inlined.add(name)
    return styleElement(`data-pelmoria-theme="${name}"`, rewriteCssUrls(css, THEMES_DIR, mapper))
  })
}
