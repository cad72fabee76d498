import type { Node } from './tree'

const LINE_BREAK = /^<br\s*\/?>$/i

/** Agents write "<br>" for a new line within the cell of a table, which has no other way. All other HTML stays text. */
export const lineBreaks =
  () =>
  (tree: Node): void => {
    const visit = (parent: Node): void => {
      parent.children &&= parent.children.map((node) =>
        node.type === 'html' && LINE_BREAK.test(node.value ?? '') ? { type: 'break' } : node,
      )
      parent.children?.forEach(visit)
    }
    visit(tree)
  }
