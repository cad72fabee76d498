import { type Node, text } from './tree'

/** A line "2026. 12. 27. 회의" is a date, where the standard rules read lists within lists and count their years up. */
export const datesAsText =
  () =>
  (tree: Node, file: { toString(): string }): void => {
    const source = String(file)

    /** The item's blocks, the first with the numbers before it. */
    const unfold = (item: Node, from = item.position?.start.offset): Node[] => {
      const [first, ...rest] = item.children ?? []
      if (first && isNumbered(first)) {
        const [head, ...others] = first.children ?? []
        return [...(head ? unfold(head, from) : []), ...others.flatMap((one) => unfold(one)), ...rest]
      }
      const numbers = text(source.slice(from, first?.position?.start.offset ?? item.position?.end.offset))
      if (first?.type !== 'paragraph') return [paragraph([numbers]), ...(item.children ?? [])]
      return [paragraph([numbers, ...(first.children ?? [])]), ...rest]
    }
    const visit = (parent: Node): void => {
      parent.children &&= parent.children.flatMap((node) =>
        isDated(node) ? asLines((node.children ?? []).flatMap((item) => unfold(item))) : node,
      )
      parent.children?.forEach(visit)
    }
    visit(tree)
  }

const paragraph = (children: Node[]): Node => ({ type: 'paragraph', children })

/** One block stays one block, by which an edited document knows what nobody touched. */
const asLines = (blocks: Node[]): Node[] =>
  blocks.every(({ type }) => type === 'paragraph')
    ? [
        paragraph(
          blocks.flatMap(({ children = [] }, n) => (n > 0 ? [{ type: 'break' }, ...children] : children)),
        ),
      ]
    : blocks

const isNumbered = ({ type, ordered }: Node): boolean => type === 'list' && ordered === true

/** It counts from a year, or in an item another number follows, and no year: that would be a date in a numbered list. */
const isDated = (list: Node): boolean =>
  isNumbered(list) &&
  ((list.start ?? 0) >= 1000 ||
    (list.children ?? []).some(
      ({ children: [first] = [] }) => first && isNumbered(first) && (first.start ?? 0) <= 31,
    ))
