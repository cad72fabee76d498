import { lineBreaks } from '../../chat/markdown/line-breaks'
import type { Node } from '../../chat/markdown/tree'

/** In a table cell "<br>" stands for a line break. This reads it as one, like the reading view. */
export const cellBreaks = () => {
  const inCell = lineBreaks()
  const visit = (node: Node): void => (node.type === 'table' ? inCell(node) : node.children?.forEach(visit))
  return visit
}
