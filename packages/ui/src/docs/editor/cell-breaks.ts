import { lineBreaks } from '../../chat/markdown/line-breaks'
import type { Node } from '../../chat/markdown/tree'

/** Parses "<br>" in a table cell as a line break, like the reading view. */
export const cellBreaks = () => {
  const inCell = lineBreaks()
  const visit = (node: Node): void => (node.type === 'table' ? inCell(node) : node.children?.forEach(visit))
  return visit
}
