import { type Node, text } from './tree'

/** Keeps a line such as "2026. 12. 27. 회의" as text. By the standard rules it would be a nested numbered list. */
export const datesAsText =
  () =>
  (tree: Node, file: { toString(): string }): void => {
    const source = String(file)

    /**
     * The blocks of an item. A date such as "2024. 5. 3." is parsed as lists within lists; their numbers are put back
     * in front.
     */
    const flattenItem = (item: Node, from = item.position?.start.offset): Node[] => {
      const [first, ...rest] = item.children ?? []
      if (first && isNumbered(first)) {
        const [head, ...others] = first.children ?? []
        return [
          ...(head ? flattenItem(head, from) : []),
          ...others.flatMap((one) => flattenItem(one)),
          ...rest,
        ]
      }
      const numbers = text(source.slice(from, first?.position?.start.offset ?? item.position?.end.offset))
      if (first?.type !== 'paragraph') return [paragraph([numbers]), ...(item.children ?? [])]
      return [paragraph([numbers, ...(first.children ?? [])]), ...rest]
    }
    const visit = (parent: Node): void => {
      parent.children &&= parent.children.flatMap((node) =>
        isDateList(node) ? asOneParagraph((node.children ?? []).flatMap((item) => flattenItem(item))) : node,
      )
      parent.children?.forEach(visit)
    }
    visit(tree)
  }

const paragraph = (children: Node[]): Node => ({ type: 'paragraph', children })

/**
 * Joins the paragraphs made from one list. The document editor matches unedited parts block by block, and the list was
 * a single block.
 */
const asOneParagraph = (blocks: Node[]): Node[] =>
  blocks.every(({ type }) => type === 'paragraph')
    ? [
        paragraph(
          blocks.flatMap(({ children = [] }, n) => (n > 0 ? [{ type: 'break' }, ...children] : children)),
        ),
      ]
    : blocks

const isNumbered = ({ type, ordered }: Node): boolean => type === 'list' && ordered === true

/**
 * Whether Markdown has parsed dates as a list. The list then starts at a year, or an item begins with another list, as
 * in "5. 3.". In "1. 2024. 5. 3." only the inner list is a date.
 */
const isDateList = (list: Node): boolean =>
  isNumbered(list) &&
  ((list.start ?? 0) >= 1000 ||
    (list.children ?? []).some(
      ({ children: [first] = [] }) => first && isNumbered(first) && (first.start ?? 0) <= 31,
    ))
