import type { Nodes } from 'mdast'

const HOLDING_TEXT = ['paragraph', 'strong', 'emphasis', 'delete']

/**
 * Whether a node holds no text. The editor leaves such a node where only a space was bold, since it moves the space
 * out.
 */
const isEmpty = (node: Nodes) =>
  'children' in node
    ? HOLDING_TEXT.includes(node.type) && node.children.length === 0
    : node.type === 'text' && node.value === ''

/** A line break in a table cell is stored as this tag. */
const CELL_BREAK: Nodes = { type: 'html', value: '<br>' }

const isBreak = (node?: Nodes) => node?.type === 'break' || node === CELL_BREAK

/** Removes spaces at the start of each line. The Markdown writer would write them as "&#x20;". */
const trimStarts = (line: Nodes[]): void => {
  for (const [at, child] of line.entries())
    if (child.type === 'text' && (at === 0 || isBreak(line[at - 1])))
      line[at] = { ...child, value: child.value.replace(/^ +/, '') }
}

/** Removes spaces and line breaks at the end. The Markdown writer would write such a line break as a backslash. */
const trimEnd = (line: Nodes[]): void => {
  const last = line.at(-1)
  const value = last?.type === 'text' ? last.value.replace(/(?<! ) +$/, '') : ''
  if (last?.type === 'text' && value) line.splice(-1, 1, { ...last, value })
  else if (last?.type === 'text' || isBreak(last)) {
    line.pop()
    trimEnd(line)
  }
}

/**
 * The replacement for a line break where Markdown has none: in table cells and small headings the writer would join the
 * words around it.
 */
const replacementForBreak = (node: Nodes): Nodes | undefined => {
  if (node.type === 'tableCell') return CELL_BREAK
  return node.type === 'heading' && node.depth > 2 ? { type: 'text', value: ' ' } : undefined
}

/**
 * Removes from the editor's tree what Markdown cannot hold: empty nodes, spaces at the start of a line, and spaces and
 * line breaks at the end of a text.
 */
export const tidyTree = <Node extends Nodes>(node: Node, outerBreak?: Nodes): Node => {
  if ('value' in node) return node
  const lineBreak = replacementForBreak(node) ?? outerBreak
  // The editor leaves out `children` for an empty node, but the writer needs it.
  const children = (('children' in node && node.children) || [])
    .map((child): Nodes => (child.type === 'break' && lineBreak) || tidyTree(child, lineBreak))
    .filter((child) => !isEmpty(child))
  if (node.type === 'paragraph' || node.type === 'heading' || node.type === 'tableCell') {
    trimStarts(children)
    trimEnd(children)
  }
  return { ...node, children }
}
