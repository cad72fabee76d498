import type { Nodes } from 'mdast'

const HOLDING_TEXT = ['paragraph', 'strong', 'emphasis', 'delete']

/** The editor also leaves these where a bold blank was: it moves the blank out. */
const isEmpty = (node: Nodes) =>
  'children' in node
    ? HOLDING_TEXT.includes(node.type) && node.children.length === 0
    : node.type === 'text' && node.value === ''

/**
 * Makes the editor's tree one that Markdown can hold: nothing empty, no blanks at the end of a line of text, and no
 * line breaks in a small heading or a table's cell, where the writer would join the words around them.
 */
export const tidyTree = <Node extends Nodes>(node: Node, inOneLine = false): Node => {
  if ('value' in node) return node
  const isOneLine = inOneLine || (node.type === 'heading' && node.depth > 2) || node.type === 'tableCell'
  // The editor gives an empty node no list of children, which the writer needs.
  const children = (('children' in node && node.children) || [])
    .map(
      (child): Nodes =>
        isOneLine && child.type === 'break' ? { type: 'text', value: ' ' } : tidyTree(child, isOneLine),
    )
    .filter((child) => !isEmpty(child))
  const last = children.at(-1)
  if (
    last?.type === 'text' &&
    (node.type === 'paragraph' || node.type === 'heading' || node.type === 'tableCell')
  ) {
    const value = last.value.replace(/(?<! ) +$/, '')
    children.splice(-1, 1, ...(value ? [{ ...last, value }] : []))
  }
  return { ...node, children }
}
