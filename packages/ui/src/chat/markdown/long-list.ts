import { renderedSize } from './blocks'
import { MAX_UNCUT_SIZE } from './drawn-size'

/** A list whose items are parsed a few at a time. */
export interface LongList {
  ordered: boolean
  /** Groups of items, each with the number of its first item. */
  runs: { items: string; from: number }[]
}

const ITEM = /^(?:([-*+])|(\d{1,9})([.)])) +(?=\S)/
/** A rule, or the line below a heading or a table's header. */
const RULE_LINE = /^[-*_=+:|\s]*$/
const DATE = /^\d+\. *\d+\./
/** Lines that may be above a list in its block without containing the list, such as a heading or a sentence. */
const MAY_PRECEDE_LIST = /^(?:[\p{L}#]|\*\*|[-*_=\s]*$)/u

const itemOf = (line: string) => {
  const [, bullet, number, dot] = (!RULE_LINE.test(line) && !DATE.test(line) && ITEM.exec(line)) || []
  return bullet || dot ? { marker: bullet ?? dot, ordered: !bullet, number: Number(number ?? 0) } : undefined
}

/**
 * `number` is 0 for a bullet. Below a sentence only a bullet or the number 1 begins a list. Numbers from 1000 are the
 * years of dates.
 */
const mayBeginList = (number: number, above = ''): boolean =>
  number <= 1 || (number < 1000 && (above === '' || above.startsWith('#')))

/** Separates the long lists of a block from the text around them. */
export const cutLongLists = (block: string, size: number): (string | LongList)[] => {
  const lines = block.split(/(?<=\n)/)
  const parts: (string | LongList)[] = []
  // The lines before `cutTo` are already in `parts`.
  let [at, cutTo] = [0, 0]
  while (at < lines.length) {
    const line = lines[at] ?? ''
    const first = itemOf(line)
    const above = lines[at - 1]?.trim()
    if (first ? !mayBeginList(first.number, above) : !MAY_PRECEDE_LIST.test(line)) break
    if (!first) {
      at++
      continue
    }
    const start = at
    const items: { text: string; number: number }[] = []
    for (; at < lines.length; at++) {
      const [next = '', last] = [lines[at], items.at(-1)]
      const item = itemOf(next)
      if (item && item.marker === first.marker) items.push({ text: next, number: item.number })
      else if (last && (/^\s/.test(next) || (/^\p{L}/u.test(next) && lines[at - 1]?.trim())))
        last.text += next
      else break
    }
    const runs = runsOf(items, size)
    if (runs.length < 2) continue
    parts.push(lines.slice(cutTo, start).join(''), { ordered: first.ordered, runs })
    cutTo = at
  }
  return [...parts, lines.slice(cutTo).join('')].filter((part) => typeof part !== 'string' || part.trim())
}

/** Groups the items by size. Returns an empty list if a single item is too large. */
const runsOf = (items: { text: string; number: number }[], size: number): LongList['runs'] => {
  const isAscending = items.every(({ number }, at) => at === 0 || number > (items[at - 1]?.number ?? 0))
  const runs: LongList['runs'] = []
  let runSize = 0
  for (const [at, { text, number }] of items.entries()) {
    const drawn = renderedSize(text)
    if (drawn > MAX_UNCUT_SIZE) return []
    let run = runs.at(-1)
    if (!run || runSize + drawn > size) {
      run = { items: '', from: isAscending ? number : (items[0]?.number ?? 1) + at }
      runs.push(run)
      runSize = 0
    }
    run.items += text
    runSize += drawn
  }
  return runs
}

interface Element {
  tagName?: string
  properties?: Record<string, unknown>
  children?: Element[]
}

/** Removes the list element around the items, and numbers them from `from`, which is 0 for a list without numbers. */
export const unwrapItems =
  (from: number) =>
  (tree: Element): void => {
    tree.children = tree.children?.flatMap((node) =>
      /^[ou]l$/.test(node.tagName ?? '') ? (node.children ?? []) : node,
    )
    const first = tree.children?.find(({ tagName }) => tagName === 'li')
    if (first && from > 0) first.properties = { ...first.properties, value: from }
  }
