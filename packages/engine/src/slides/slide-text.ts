import { type DeckMeta, THEME_FILE } from '@pelmoria/contract'
import { FRAME_META, META_SEARCH_LENGTH, replaceLinks, withStylesheet } from '../frames'
import { SLIDE_COPY } from './texts'

type Size = Pick<DeckMeta, 'width' | 'height'>

/** Layouts are in a sub-folder, so they link to "../theme.css". */
const DECK_THEME_HREF = /^(?:\.{1,2}\/)?theme\.css$/

const HEAD_TAG = /<head(?:\s[^<>]*)?>/i
const DOCTYPE = /<!doctype[^<>]*>/i

const metaTag = (content: string): string => `<meta name="pelmoria-frame" content="${content}">`
const findMeta = (text: string) => FRAME_META.exec(text.slice(0, META_SEARCH_LENGTH))

export const withDeckTheme = (html: string, theme: string | null): string =>
  withStylesheet(html, DECK_THEME_HREF, theme, 'data-pelmoria-theme="deck"')

/** Changes every link to the deck's theme to `href`. */
export const withThemeHref = (html: string, href: string): string =>
  replaceLinks(html, (old, withHref) => (DECK_THEME_HREF.test(old) ? withHref(href) : null))

/** Adds an empty frame meta tag to a page that has none. */
export const withMeta = (text: string): string => {
  if (findMeta(text)) return text
  // Text before the doctype would switch the page to quirks mode.
  const before = HEAD_TAG.exec(text) ?? DOCTYPE.exec(text)
  if (!before) return text.replace(/^\uFEFF?/, (mark) => `${mark}${metaTag('')}\n`)
  const end = before.index + before[0].length
  return `${text.slice(0, end)}\n${metaTag('')}${text.slice(end)}`
}

/** The pairs of the frame meta tag except the one with this key. */
const otherPairs = (content: string, key: string): string[] =>
  content
    .split(',')
    .map((pair) => pair.trim())
    .filter((pair) => pair !== '' && pair.split('=')[0]?.trim().toLowerCase() !== key)

/** Sets one key of the frame meta tag, as its last pair; null removes it. */
export const withFrameMeta = (text: string, key: string, value: string | null): string => {
  const tag = findMeta(text)
  if (!tag) throw new Error(SLIDE_COPY.slideNoMeta)
  const [whole, content = ''] = tag
  const end = tag.index + whole.length - 1
  const pairs = [...otherPairs(content, key), ...(value === null ? [] : [`${key}=${value}`])]
  return text.slice(0, end - content.length) + pairs.join(',') + text.slice(end)
}

export const layoutLabel = (text: string): string | undefined =>
  /(?:^|,)\s*label\s*=\s*([\p{L}\p{M}\p{N}_·+&-][\p{L}\p{M}\p{N}_·+& -]{0,39})\s*(?:,|$)/u
    .exec(findMeta(text)?.[1] ?? '')?.[1]
    ?.trim()

/** Converts a layout into a slide of its deck. */
export const slideFromLayout = (layout: string, { width, height }: Size): string => {
  let text = withThemeHref(withMeta(layout), THEME_FILE)
  for (const key of ['layout', 'label', 'hidden', 'deck']) text = withFrameMeta(text, key, null)
  return withFrameMeta(withFrameMeta(text, 'width', String(width)), 'height', String(height))
}

export const blankSlide = ({ width, height }: Size, themed: boolean): string =>
  [
    '<!doctype html>',
    '<html lang="ko">',
    '<head>',
    '<meta charset="utf-8">',
    metaTag(`width=${width},height=${height}`),
    ...(themed ? [`<link rel="stylesheet" href="${THEME_FILE}">`] : []),
    '</head>',
    '<body>',
    '</body>',
    '</html>',
    '',
  ].join('\n')
