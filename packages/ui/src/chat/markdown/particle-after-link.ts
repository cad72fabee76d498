import { type Node, text } from './tree'

/** A host name that is followed by letters of another script, or by a bracket. They do not belong to the address. */
const HOST = /^(?:https?:\/\/)?[\w.-]+(?::\d+)?(?=["'*)]*(?:\(|[^!-~][^./]*$))/i
const CLOSING_QUOTE = /[”’」』》〉】]/
const PARTICLE =
  /(?<=[!-~])(?<![=#_-])(?:[을를이가은는와과의도만]|(?:에서?|으?로)[는도만]?|(?:으로)?부터|까지|처럼|이?나|이?라[고는]|이?고|이?며|인데|입니다|이?에요|예요)$/

/**
 * The parser extends a bare address to the next space. This ends it before a particle, as in "http://localhost:3000에서".
 */
export const particleAfterLink = () => transform

const transform = (parent: Node): void => {
  const newChildren: Node[] = []
  for (const node of parent.children ?? []) {
    transform(node)
    if (isBareLink(node)) addShortenedLink(node, newChildren)
    else newChildren.push(node)
  }
  parent.children &&= newChildren
}

/** Whether the link is a bare address, without Markdown syntax around it. */
const isBareLink = ({ type, children, position }: Node): boolean =>
  type === 'link' &&
  children?.[0]?.value?.length === (position?.end.offset ?? 0) - (position?.start.offset ?? 0)

/** The index at which the address ends; infinity if nothing follows it. */
const endOf = (written: string): number =>
  HOST.exec(written)?.[0].length ??
  Math.min(...[CLOSING_QUOTE, PARTICLE].map((end) => written.search(end)).filter((at) => at >= 0))

/** Adds the link to `before`. If text follows the address inside the link, that text is cut off and added after it. */
const addShortenedLink = (link: Node, before: Node[]): void => {
  const { url = '', children: [{ value: written = '' } = {}] = [] } = link
  const end = endOf(written)
  if (end === Number.POSITIVE_INFINITY) return void before.push(link)
  // A closing bracket belongs to the address if that contains an opening one.
  const closers = written.includes('(') ? /[*"']{0,4}$/ : /[*"')]{0,4}$/
  const address = written.slice(0, end).replace(closers, '')
  const rest = written.slice(address.length)
  const shorter = { type: 'link', url: url.slice(0, -rest.length), children: [text(address)] }
  // The address may also include the closing "**" of the bold text around it.
  const opening = rest.startsWith('**') ? before.findLastIndex(opensBold) : -1
  if (opening < 0) return void before.push(shorter, text(rest))
  const [{ value: words = '' } = {}, ...between] = before.splice(opening)
  const at = words.lastIndexOf('**')
  // The position of the "**" in the source. The document editor reads there whether bold is written with "*" or "_".
  const position = { start: { offset: (link.position?.start.offset ?? 0) + address.length }, end: {} }
  const bold = {
    position,
    type: 'strong',
    children: [text(words.slice(at + 2)), ...between, shorter].filter(isNotEmpty),
  }
  before.push(...[text(words.slice(0, at)), bold, text(rest.slice(2))].filter(isNotEmpty))
}

const opensBold = ({ type, value = '' }: Node): boolean => type === 'text' && /\*\*(?!\s)[^*]*$/.test(value)

const isNotEmpty = ({ value }: Node): boolean => value !== ''
