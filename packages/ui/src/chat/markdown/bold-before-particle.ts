import { type Node, text } from './tree'

const BOLD = /(?<![\p{L}\p{N}_])__(?=[^\s_])([^_]*[가-힣])__(?=[가-힣])/u

/**
 * "__굵게__은" is bold, like "**굵게**은". The standard rules close "__" only at the end of a word, because of names such as
 * "__init__". Such names have no Korean letter before the closing underscores.
 */
export const boldBeforeParticle = () => transform

const transform = (parent: Node): void => {
  parent.children &&= parent.children.flatMap((node) => {
    transform(node)
    return node.type === 'text' ? withBold(node) : node
  })
}

const withBold = (node: Node): Node[] => {
  const { value = '', position: { start, end } = { start: {}, end: {} } } = node
  const found = BOLD.exec(value)
  // If the source is longer than the value, it contains an escape. Escaped underscores are meant literally.
  if (!found || start.offset === undefined || end.offset !== start.offset + value.length) return [node]
  const [marked, words = ''] = found
  const [from, to] = [found.index, found.index + marked.length]
  const part = (a: number, b: number): Node => ({
    ...text(value.slice(a, b)),
    position: { start: { offset: (start.offset ?? 0) + a }, end: { offset: (start.offset ?? 0) + b } },
  })
  const bold = { type: 'strong', children: [text(words)], position: part(from, to).position }
  return [...(from > 0 ? [part(0, from)] : []), bold, ...withBold(part(to, value.length))]
}
