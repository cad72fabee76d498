import { type Fields, records } from '@pelmoria/contract'

const CONTEXT_LINES = 3

/**
 * The text that a call would change, for its card. The program sends the whole file before and after, so equal lines at
 * both ends are left out.
 */
export const changedText = (call: Fields): Fields => {
  const [diff, ...more] = records(call.content).filter(({ type }) => type === 'diff')
  const { oldText, newText } = diff ?? {}
  if (typeof newText !== 'string' || more.length > 0) return {}
  if (typeof oldText !== 'string' || oldText === '') return { content: newText }

  const [before, after] = [oldText.split('\n'), newText.split('\n')]
  const shared = Math.min(before.length, after.length)
  let head = 0
  while (head < shared && before[head] === after[head]) head++
  let tail = 0
  while (head + tail < shared && before.at(-1 - tail) === after.at(-1 - tail)) tail++
  const changedPart = (lines: string[]) =>
    lines.slice(Math.max(head - CONTEXT_LINES, 0), lines.length - tail + CONTEXT_LINES).join('\n')
  return { old_string: changedPart(before), new_string: changedPart(after) }
}
