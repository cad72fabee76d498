import { type Node, text } from './tree'

const LINE_BREAK = /^<br\s*\/?>$/i

/**
 * Agents write "<br>" for a new line within the cell of a table, which has no other way. All other HTML stays text.
 * Outside documents, which may be wrapped at any width, every line is one on screen too: a letter, an address or labels
 * with their values would run together.
 */
export const lineBreaks = ({ everyLine = false } = {}) => {
  const visit = (parent: Node): void => {
    parent.children &&= parent.children.flatMap((node, index, all) => {
      if (isBreak(node)) return { type: 'break' }
      if (node.type === 'text' && everyLine) {
        const { value = '' } = node
        // A line that ends with "<br>" ends only once.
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
