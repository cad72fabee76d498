// Exports a deck as one HTML file that plays in any browser.

import { escapeAttribute, escapeText } from '../../common/html-text'
import { AT_ATTR, type DesignFrame, NOTES_ATTR } from '../../design'
import { DESIGN_PAGE_POLICY } from '../../design-page'
import { DEFAULT_DECK_SIZE, SLIDE_TRANSITIONS } from '../deck'
import { PLAYER_CSS, PLAYER_JS, SLIDE_JS } from './player-scripts'

export type PlayerSlide = Pick<DesignFrame, 'width' | 'height' | 'transition' | 'html'>

/** Also matches comments, scripts and styles, so that tags inside them are skipped. */
const ASIDE_TAGS =
  /<!--.*?--!?>|<(script|style)[\s>].*?<\/\1|<(?<slash>\/?)aside(?=[\s/>])(?<attributes>(?:"[^"]*"|'[^']*'|[^>"'])*)>/gis

/** Removes each notes element up to its matching end tag. Without one, it removes the rest of the page. */
const withoutNotes = (html: string): string => {
  const isNotes = new RegExp(`[\\s"']${NOTES_ATTR}(?![^\\s=/])`, 'i')
  let kept = ''
  let from = 0
  let depth = 0
  for (const { 0: tag, groups, index } of html.matchAll(ASIDE_TAGS)) {
    if (groups?.attributes === undefined) continue
    const isEndTag = groups.slash === '/'
    if (depth > 0) {
      depth += isEndTag ? -1 : 1
      from = index + tag.length
    } else if (!isEndTag && isNotes.test(groups.attributes)) {
      kept += html.slice(from, index)
      depth = 1
    }
  }
  return depth > 0 ? kept : kept + html.slice(from)
}

/**
 * Adds the script through which the player shows the build steps, and removes what only the author should see: element
 * offsets, speaker notes and review comments.
 */
export const slideDoc = (html: string): string => {
  const unmarked = html.replace(new RegExp(` ${AT_ATTR}="\\d+"`, 'g'), '')
  const shown = withoutNotes(unmarked).replace(/<!--\s*pmx-comment.*?(?:--!?>|$)/gs, '')
  return `${shown}<script>${SLIDE_JS}</script>`
}

const slideFrame = (slide: PlayerSlide, index: number): string => {
  const width = Math.round(slide.width)
  const height = Math.round(slide.height ?? DEFAULT_DECK_SIZE[1])
  const transition = SLIDE_TRANSITIONS.find((known) => known === slide.transition) ?? 'fade'
  return [
    `<iframe class="slide" title="${index + 1}" sandbox="allow-scripts"`,
    `data-w="${width}" data-h="${height}" data-transition="${transition}"`,
    `style="width:${width}px;height:${height}px"`,
    `srcdoc="${escapeAttribute(slideDoc(slide.html))}"></iframe>`,
  ].join(' ')
}

export const buildDeckHtml = (slides: readonly PlayerSlide[], title: string): string =>
  [
    '<!doctype html>',
    '<html lang="ko">',
    '<head>',
    '<meta charset="utf-8">',
    `<meta http-equiv="Content-Security-Policy" content="${escapeAttribute(DESIGN_PAGE_POLICY)}">`,
    '<meta name="viewport" content="width=device-width, initial-scale=1">',
    `<title>${escapeText(title)}</title>`,
    `<style>${PLAYER_CSS}</style>`,
    '</head>',
    '<body>',
    ...slides.map(slideFrame),
    '<div id="count"></div>',
    `<script>${PLAYER_JS}</script>`,
    '</body>',
    '</html>',
    '',
  ].join('\n')
