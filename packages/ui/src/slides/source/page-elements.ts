import { type DefaultTreeAdapterTypes, parse } from 'parse5'

type Node = DefaultTreeAdapterTypes.Node
type PageElement = DefaultTreeAdapterTypes.Element

/**
 * Shortens inlined pictures and fonts. They are nearly all of a slide's megabytes, and nothing here reads them.
 *
 * The last part is repeated with `*`, since `+` fails on some 4 million characters once a window has run for long: the
 * browser then no longer optimizes expressions.
 */
const withShortData = (source: string) => source.replace(/(;base64,[\w+/]{200})[\w+/=]*/g, '$1')

const withDescendants = (root: Node): Node[] => {
  const found: Node[] = []
  const waiting = [root]
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    found.push(node)
    if ('childNodes' in node) for (const child of node.childNodes.toReversed()) waiting.push(child)
  }
  return found
}

/** The elements of a slide's source, in document order. */
export const elementsOf = (source: string): PageElement[] =>
  withDescendants(parse(withShortData(source))).filter((node) => 'tagName' in node)

export const attributeOf = ({ attrs }: PageElement, wanted: string): string | undefined =>
  attrs.find(({ name }) => name === wanted)?.value

export const textOf = (element: PageElement): string =>
  withDescendants(element)
    .map((node) => ('value' in node ? node.value : ''))
    .join('')
