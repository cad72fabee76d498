import { type Node, text } from './tree'

const PARTICLE = /(?<=[!-~])(?<![=#_-])(?:[을를이가은는와과의도]|(?:에서?|으?로)[는도]?|입니다|이?에요|예요)$/

/** A bare address runs on to the next blank. This ends it before a particle: "http://localhost:3000에서". */
export const particleAfterLink = () => mend

const mend = (parent: Node): void => {
  parent.children &&= parent.children.flatMap((node, index, siblings) => {
    mend(node)
    return isBareLink(node) ? cut(node, siblings[index - 1]) : node
  })
}

const isBareLink = ({ type, children, position }: Node): boolean =>
  type === 'link' &&
  children?.[0]?.value?.length === (position?.end.offset ?? 0) - (position?.start.offset ?? 0)

const cut = (link: Node, before: Node | undefined): Node[] => {
  const { url = '', children: [{ value: written = '' } = {}] = [] } = link
  const end = written.search(PARTICLE)
  if (end < 0) return [link]
  const closers = written.includes('(') ? /[*"']{0,4}$/ : /[*"')]{0,4}$/
  const address = written.slice(0, end).replace(closers, '')
  const rest = written.slice(address.length)
  const shorter = { type: 'link', url: url.slice(0, -rest.length), children: [text(address)] }
  // The address has also swallowed the end of its emphasis.
  if (!rest.startsWith('**') || before?.type !== 'text' || !before.value?.endsWith('**'))
    return [shorter, text(rest)]
  before.value = before.value.slice(0, -2)
  return [{ type: 'strong', children: [shorter] }, text(rest.slice(2))]
}
