import { lcs } from '@pelmoria/contract'

const BLOCKS = /(?<=\n\n)/
const LINES = /(?<=\n)/
/** A speaker's name stands between asterisks, right before what was said. */
const WORDS = /(?<=\s)|(?<=\*\*)|(?=\*\*)/

/**
 * Brings what has changed from `before` to `after` into the person's edit of `before`. Where both changed the same words,
 * the person's stay.
 */
export const keepEdits = (before: string, edited: string, after: string): string => {
  const merged = merge(before, edited.replaceAll('\r\n', '\n'), after, BLOCKS)
  return edited.includes('\r\n') ? merged.replaceAll('\n', '\r\n') : merged
}

/** The pieces from `from` up to `to` become the text. */
type Change = { from: number; to: number; text: string }

const changesOf = (old: string[], now: string[]): Change[] => {
  const changes: Change[] = []
  let [from, start] = [0, 0]
  for (const [to, end] of [...lcs(old, now), [old.length, now.length] as const]) {
    if (to > from || end > start) changes.push({ from, to, text: now.slice(start, end).join('') })
    ;[from, start] = [to + 1, end + 1]
  }
  return changes
}

const merge = (before: string, edited: string, after: string, unit: RegExp): string => {
  const old = before.split(unit)
  const own = new Set(changesOf(old, edited.split(unit)))
  const waiting = [...own, ...changesOf(old, after.split(unit))].sort(
    (a, b) => a.from - b.from || a.to - b.to,
  )
  let merged = ''
  let done = 0
  for (let first = waiting.shift(); first; first = waiting.shift()) {
    const { from } = first
    let { to } = first
    const group = [first]
    // What concerns the same pieces, or the same place between two, is settled together.
    while (waiting[0] && (waiting[0].from < to || waiting[0].to === from)) {
      to = Math.max(to, waiting[0].to)
      group.push(waiting.shift() as Change)
    }
    const side = (changes: Change[]) => applied(old, changes, from, to)
    const mine = side(group.filter((one) => own.has(one)))
    const next = side(group.filter((one) => !own.has(one)))
    merged += old.slice(done, from).join('') + settled(side([]), mine, next, unit)
    done = to
  }
  return merged + old.slice(done).join('')
}

const applied = (old: string[], changes: Change[], from: number, to: number): string => {
  let text = ''
  let at = from
  for (const change of changes) {
    text += old.slice(at, change.from).join('') + change.text
    at = change.to
  }
  return text + old.slice(at, to).join('')
}

const settled = (before: string, edited: string, after: string, unit: RegExp): string => {
  if (edited === before || edited === after) return after
  if (after === before || unit === WORDS) return edited
  if (before === '') return edited + after
  if (unit === BLOCKS) return merge(before, edited, after, LINES)
  const [old, mine, next] = [before, edited, after].map((text) => text.split(LINES))
  // Otherwise the person wrote something else there.
  if (!old || old.length !== mine?.length || old.length !== next?.length) return edited
  return old.map((line, n) => merge(line, mine[n] ?? '', next[n] ?? '', WORDS)).join('')
}
