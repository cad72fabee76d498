import { type DefaultTreeAdapterTypes as Dom, parse, type Token } from 'parse5'
import type { Range } from './splice'

/** Elements that are not editable, and neither is their content. */
const OPAQUE = new Set(
  'script style template noscript textarea title iframe xmp noembed noframes plaintext object'.split(' '),
)

export const BYTE_ORDER_MARK = '\uFEFF'

/** An editable element. Its offset is `startTag.start`, in UTF-16 code units of the file's text. */
export interface SourceElement {
  tag: string
  parentTag: string
  startTag: Range
  /** Where the tag name ends. New attributes are inserted there. */
  nameEnd: number
  /** Null when the element is not closed in the file. */
  endTag: Range | null
  onlyText: boolean
  /** The decoded value and the place of the whole attribute. */
  attribute(name: string): (Range & { value: string }) | undefined
}

interface SourceComment extends Range {
  /** The text between "<!--" and "-->". */
  data: string
}

export interface SourceTree {
  /** `end` is where the body ends: at its end tag, else at that of `html`, else at the end of the text. */
  body: { end: number }
  /** The editable elements in document order, by the offset of their start tag. */
  elements: Map<number, SourceElement>
  comments: SourceComment[]
}

const TAG_NAME = /<[^\t\n\f\r />]*/y
const ATTRIBUTE = /.[^\t\n\f\r />=]*(?:[\t\n\f\r ]*=[\t\n\f\r ]*(?:"[^"]*"|'[^']*'|[^\t\n\f\r >]*))?/y

/** The offset after the match at `start`. `pattern` must be sticky. */
const endOf = (pattern: RegExp, raw: string, start: number): number => {
  pattern.lastIndex = start
  return start + (pattern.exec(raw)?.[0].length ?? 0)
}

const rangeOf = ({ startOffset, endOffset }: Token.Location): Range => ({
  start: startOffset,
  end: endOffset,
})

const childElement = (parent: Dom.ParentNode | undefined, tag: string): Dom.Element | undefined =>
  parent?.childNodes.find((node): node is Dom.Element => node.nodeName === tag)

const sourceElement = (raw: string, node: Dom.Element): SourceElement | null => {
  const { startTag, endTag, attrs } = node.sourceCodeLocation ?? {}
  if (!startTag || raw[startTag.startOffset] !== '<') return null
  return {
    tag: node.tagName.toLowerCase(),
    parentTag: node.parentNode?.nodeName ?? '',
    startTag: rangeOf(startTag),
    nameEnd: endOf(TAG_NAME, raw, startTag.startOffset),
    endTag: endTag && endTag.startOffset >= startTag.endOffset ? rangeOf(endTag) : null,
    onlyText: node.childNodes.every((child) => child.nodeName === '#text'),
    attribute: (name) => {
      const value = node.attrs.find((attr) => attr.name === name && !attr.prefix)?.value
      const start = attrs?.[name]?.startOffset
      if (value === undefined || start === undefined) return undefined
      // If no blank follows the closing quote, the parser reports the end of the name as the attribute's end.
      return { value, start, end: endOf(ATTRIBUTE, raw, start) }
    },
  }
}

/** Parses a whole page, and finds the elements and comments that edits can refer to. */
export const sourceTree = (raw: string): SourceTree => {
  // The parser would treat a byte-order mark as text of the body. A blank in its place keeps all offsets.
  const page = parse(raw.startsWith(BYTE_ORDER_MARK) ? ` ${raw.slice(1)}` : raw, {
    sourceCodeLocationInfo: true,
  })
  const html = childElement(page, 'html')
  const body = childElement(html, 'body')
  const closing = body?.sourceCodeLocation?.endTag ?? html?.sourceCodeLocation?.endTag
  const tree: SourceTree = {
    body: { end: closing?.startOffset ?? raw.length },
    elements: new Map(),
    comments: [],
  }

  // No recursion: a page may nest deeper than the call stack.
  const pending: { node: Dom.Node; inBody: boolean }[] = [{ node: page, inBody: false }]
  for (let next = pending.pop(); next; next = pending.pop()) {
    const { node, inBody } = next
    if ('data' in node && node.sourceCodeLocation) {
      tree.comments.push({ ...rangeOf(node.sourceCodeLocation), data: node.data })
    }
    if (!('childNodes' in node) || OPAQUE.has(node.nodeName)) continue
    const element = inBody && 'tagName' in node ? sourceElement(raw, node) : null
    // For badly nested formatting tags, the parser creates several elements from one start tag.
    if (element && !tree.elements.has(element.startTag.start))
      tree.elements.set(element.startTag.start, element)
    for (const child of [...node.childNodes].reverse())
      pending.push({ node: child, inBody: inBody || node === body })
  }
  return tree
}

/** An empty tree for a page that cannot be parsed, so that it can still be shown. */
export const sourceTreeOrEmpty = (raw: string): SourceTree => {
  try {
    return sourceTree(raw)
  } catch {
    return { body: { end: raw.length }, elements: new Map(), comments: [] }
  }
}

export const sourceElements = (raw: string): SourceElement[] => [...sourceTree(raw).elements.values()]
