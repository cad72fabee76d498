// Writes picked elements and the slide editor's context into a message, and finds them in it again.
import { type EditorContext, type NotedElement, REGION_TAG, sourceOf, withQuoted } from './picked-element'
import { PICKED_WORDS as WORDS } from './texts'

const PICKED_MARK = '\n\n[선택한 요소]'
const BLOCK_START = new RegExp(`^\\d+\\${WORDS.page}`, 'gm')

const pageOf = (element: NotedElement): string => {
  const { kind, name } = sourceOf(element)
  const { title } = element
  switch (kind) {
    case 'canvas':
      return WORDS.canvas(name)
    case 'self':
      return WORDS.self
    case 'app':
      return title && title !== name ? `${WORDS.app(name)} — ${title}` : WORDS.app(name)
    case 'page':
      return title ? `${title} — ${name}` : name
  }
}

/**
 * The fence is longer than any run of backquotes in the page's HTML. Otherwise a page could close the code block, and
 * its text would pass for the person's own.
 */
const fenced = (html: string): string => {
  const longest = Math.max(2, ...(html.match(/`+/g) ?? []).map((run) => run.length))
  const fence = '`'.repeat(longest + 1)
  return `${fence}html\n${html}\n${fence}`
}

const detailsOf = (element: NotedElement, screenshotLines: string[]): string[] => {
  const { tag, selector, text, html } = element
  if (tag === REGION_TAG) return [WORDS.region(selector), WORDS.regionText(text), ...screenshotLines]
  if (sourceOf(element).kind === 'app') {
    return [WORDS.appPath(selector), withQuoted(WORDS.element(tag), text), ...screenshotLines]
  }
  const what = withQuoted(WORDS.element(`<${tag}>`), text)
  return [WORDS.selector(selector), what, ...screenshotLines, `${WORDS.html}\n${fenced(html)}`]
}

const placesOf = (elements: readonly NotedElement[]): string =>
  Object.entries(WORDS.places)
    .filter(([kind]) => elements.some((element) => sourceOf(element).kind === kind))
    .map(([, place], index, all) => (index < all.length - 1 ? WORDS.and(place) : place))
    .join(' ')

const editorContextText = ({ deck, slide, elements }: EditorContext): string => {
  const chosen = slide ? elements.map(({ tag, at, head }) => `- <${tag}> at=${at}: ${head}`) : []
  const heading = chosen.length > 0 ? [WORDS.chosen(chosen.length)] : []
  return [WORDS.editor, WORDS.slide(deck, slide), ...heading, ...chosen].join('\n')
}

/**
 * Adds the picked elements and the editor's context to a message's text. `firstImage` is the number of the first
 * screenshot among the message's images.
 */
export const withAttachments = (
  text: string,
  elements: readonly NotedElement[],
  firstImage = 1,
  ctx: EditorContext | null = null,
): string => {
  const place = ctx ? [editorContextText(ctx)] : []
  if (elements.length === 0) return ctx ? `${text}${PICKED_MARK} ${place}` : text

  let nextImage = firstImage
  const blocks = elements.map((element, index) =>
    [
      `${index + 1}${WORDS.page}${pageOf(element)}`,
      ...(element.note ? [WORDS.note(element.note)] : []),
      ...detailsOf(element, element.image ? [WORDS.screenshot(nextImage++)] : []),
    ].join('\n   '),
  )
  const body = text.trim() || (elements.some(({ note }) => note) ? WORDS.applyNotes : WORDS.look)
  const onCanvas = elements.some((element) => sourceOf(element).kind === 'canvas')
  const heading = WORDS.heading(placesOf(elements), elements.length) + (onCanvas ? WORDS.canvasPictures : '')
  return `${body}${PICKED_MARK} ${heading}\n${[...blocks, ...place].join('\n\n')}`
}

export const splitPicked = (text: string): { body: string; picked: string | null; count: number } => {
  const at = text.indexOf(PICKED_MARK)
  if (at < 0) return { body: text, picked: null, count: 0 }
  const picked = text.slice(at + PICKED_MARK.length)
  return { body: text.slice(0, at), picked, count: picked.match(BLOCK_START)?.length ?? 0 }
}
