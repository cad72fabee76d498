/*
 * Builds the short labels of the chips above the message box. An element's label joins what was
 * picked with where, and sourceOf decides how the place is worded.
 */
import {
  cut,
  type EditorContext,
  type NotedElement,
  REGION_TAG,
  sourceOf,
  withQuoted,
} from './picked-element'
import { PICKED_COPY } from './texts'

const WORDS_MAX = 40

/** The person's note on the element, otherwise its tag and text. */
export const attachmentWhat = ({ note, tag, text }: NotedElement): string =>
  note
    ? cut(note, WORDS_MAX)
    : withQuoted(tag === REGION_TAG ? PICKED_COPY.region : `<${tag}>`, cut(text, WORDS_MAX))

export const attachmentWhere = (element: NotedElement): string => {
  const { kind, name } = sourceOf(element)
  if (kind === 'self') return PICKED_COPY.self
  // The host keeps its port, as in shop.example:8443. A name that is no valid URL is shown as it
  // is.
  return kind === 'page' && URL.canParse(name) ? new URL(name).host : name
}

export const attachmentLabel = (element: NotedElement): string =>
  `${attachmentWhat(element)} · ${attachmentWhere(element)}`

export const editorContextLabel = ({ deck, slide, elements }: EditorContext): string => {
  const chosen =
    elements.length > 1 ? PICKED_COPY.elements(elements.length) : elements[0] && `<${elements[0].tag}>`
  // Drops a null slide and the undefined that an empty selection leaves.
  return [PICKED_COPY.deck(deck), slide, chosen].filter(Boolean).join(' · ')
}
