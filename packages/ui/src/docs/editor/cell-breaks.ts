import { lineBreaks } from '../../chat/markdown/line-breaks'
import type { Node } from '../../chat/markdown/tree'

/** A new line within the cell of a table is written as "<br>", and shown as one, as in the reading view. */
export const cellBreaks = () => {
  const inCell = lineBreaks()
  const visit = (node: Node): void => (node.type === 'table' ? inCell(node) : node.children?.forEach(visit))
  return visit
}
