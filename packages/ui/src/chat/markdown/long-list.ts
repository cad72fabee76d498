import { drawnSize } from './blocks'
import { MOST_SIZE } from './drawn-size'

/** A list whose items are parsed a few at a time. */
export interface LongList {
  ordered: boolean
  /** Runs of items, each with the number of its first one. */
  runs: { items: string; from: number }[]
}

const ITEM = /^(?:([-*+])|(\d{1,9})([.)])) +(?=\S)/
/** A rule, the line below a heading or that below a table's header. */
const LINE = /^[-*_=+:|\s]*$/
const DATE = /^\d+\. *\d+\./
/** What may stand above a list in its block without holding it. */
const ABOVE = /^(?:[\p{L}#]|\*\*|[-*_=\s]*$)/u

const itemOf = (line: string) => {
  const [, bullet, number, dot] = (!LINE.test(line) && !DATE.test(line) && ITEM.exec(line)) || []
  return bullet || dot ? { marker: bullet ?? dot, ordered: !bullet, number: Number(number ?? 0) } : undefined
}

/** Below a sentence only a bullet or the number 1 begins a list, and what counts from a year are dates. */
const mayBegin = (number: number, above = ''): boolean =>
  number <= 1 || (number < 1000 && (above === '' || above.startsWith('#')))

/** Takes the long lists of a block apart from the text around them. */
export const cutLongLists = (block: string, size: number): (string | LongList)[] => {
  const lines = block.split(/(?<=\n)/)
  const parts: (string | LongList)[] = []
  let [at, cutTo] = [0, 0]
  while (at < lines.length) {
    const line = lines[at] ?? ''
    const first = itemOf(line)
    const above = lines[at - 1]?.trim()
    if (first ? !mayBegin(first.number, above) : !ABOVE.test(line)) break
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

/** None for a list with an item that is too large itself. */
const runsOf = (items: { text: string; number: number }[], size: number): LongList['runs'] => {
  const rises = items.every(({ number }, at) => at === 0 || number > (items[at - 1]?.number ?? 0))
  const runs: LongList['runs'] = []
  let held = Number.POSITIVE_INFINITY
  for (const [at, { text, number }] of items.entries()) {
    const drawn = drawnSize(text)
    if (drawn > MOST_SIZE) return []
    let run = runs.at(-1)
    if (!run || held + drawn > size) {
      run = { items: '', from: rises ? number : (items[0]?.number ?? 1) + at }
      runs.push(run)
      held = 0
    }
    run.items += text
    held += drawn
  }
  return runs
}

interface Element {
  tagName?: string
  properties?: Record<string, unknown>
  children?: Element[]
}

/** Leaves out the list around the items, which count on from a number; those of a list without numbers from 0. */
export const itemsAlone =
  (from: number) =>
  (tree: Element): void => {
    tree.children = tree.children?.flatMap((node) =>
      /^[ou]l$/.test(node.tagName ?? '') ? (node.children ?? []) : node,
    )
    const first = tree.children?.find(({ tagName }) => tagName === 'li')
    if (first && from > 0) first.properties = { ...first.properties, value: from }
  }
