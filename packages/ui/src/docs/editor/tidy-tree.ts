import type { Nodes } from 'mdast'

const HOLDING_TEXT = ['paragraph', 'strong', 'emphasis', 'delete']

/** The editor also leaves these where a bold blank was: it moves the blank out. */
const isEmpty = (node: Nodes) =>
  'children' in node
    ? HOLDING_TEXT.includes(node.type) && node.children.length === 0
    : node.type === 'text' && node.value === ''

/** How a new line within the cell of a table is written. */
const CELL_BREAK: Nodes = { type: 'html', value: '<br>' }

const isBreak = (node?: Nodes) => node?.type === 'break' || node === CELL_BREAK

/** A blank at a line's start, such as behind a sentence that was parted there, would be written as "&#x20;". */
const trimStarts = (line: Nodes[]): void => {
  for (const [at, child] of line.entries())
    if (child.type === 'text' && (at === 0 || isBreak(line[at - 1])))
      line[at] = { ...child, value: child.value.replace(/^ +/, '') }
}

/** A break at the end would be written as a backslash. */
const trimEnd = (line: Nodes[]): void => {
  const last = line.at(-1)
  const value = last?.type === 'text' ? last.value.replace(/(?<! ) +$/, '') : ''
  if (last?.type === 'text' && value) line.splice(-1, 1, { ...last, value })
  else if (last?.type === 'text' || isBreak(last)) {
    line.pop()
    trimEnd(line)
  }
}

/** What a line break becomes where the writer would join the words around it: in a table's cell and a small heading. */
const breakIn = (node: Nodes): Nodes | undefined => {
  if (node.type === 'tableCell') return CELL_BREAK
  return node.type === 'heading' && node.depth > 2 ? { type: 'text', value: ' ' } : undefined
}

/**
 * Makes the editor's tree one that Markdown can hold: nothing empty, no blanks at the start of a line, and none and no
 * breaks at the end of a text.
 */
export const tidyTree = <Node extends Nodes>(node: Node, outerBreak?: Nodes): Node => {
  if ('value' in node) return node
  const lineBreak = breakIn(node) ?? outerBreak
  // The editor gives an empty node no list of children, which the writer needs.
  const children = (('children' in node && node.children) || [])
    .map((child): Nodes => (child.type === 'break' && lineBreak) || tidyTree(child, lineBreak))
    .filter((child) => !isEmpty(child))
  if (node.type === 'paragraph' || node.type === 'heading' || node.type === 'tableCell') {
    trimStarts(children)
    trimEnd(children)
  }
  return { ...node, children }
}
