import { type Node, text } from './tree'

const LINE_BREAK = /^<br\s*\/?>$/i

/**
 * Agents write "<br>" for a new line in a table cell, where Markdown has no other way. All other HTML stays text. With
 * `everyLine` each line of the source is also a line on screen: in a message, the lines of a letter or an address would
 * otherwise run together. Documents do without it, since they may be wrapped at any width.
 */
export const lineBreaks = ({ everyLine = false } = {}) => {
  const visit = (parent: Node): void => {
    parent.children &&= parent.children.flatMap((node, index, all) => {
      if (isBreak(node)) return { type: 'break' }
      if (node.type === 'text' && everyLine) {
        const { value = '' } = node
        // A line that ends with "<br>" gets only one line break.
        return withBreaks(isBreak(all[index - 1]) ? value.replace(/^\r?\n/, '') : value)
      }
      visit(node)
      return node
    })
  }
  return visit
}

const isBreak = (node?: Node): boolean => node?.type === 'html' && LINE_BREAK.test(node.value ?? '')

const withBreaks = (value: string): Node[] =>
  value.split(/\r\n?|\n/).flatMap((line, index) => (index > 0 ? [{ type: 'break' }, text(line)] : text(line)))
