import { caretToEnd } from './caret-to-end'

/** With more lines the text is not typed: a thousand would take the browser seconds. */
const MAX_LINES = 200

/**
 * Replaces a text box's content as if it were typed, so that undo restores the old text. Returns false if it cannot.
 */
export const typeOver = (box: HTMLTextAreaElement | null, text: string): boolean => {
  box?.focus()
  if (!box || document.activeElement !== box) return false
  const { start, end, piece } = changeOf(box.value, text)
  if (piece.split('\n').length > MAX_LINES) return false
  box.setSelectionRange(start, end)
  const done =
    (start === end && !piece) || document.execCommand(piece ? 'insertText' : 'delete', false, piece)
  caretToEnd(box)
  return done
}

/** The changed range of the old text and its replacement, so that only this part is typed. */
const changeOf = (old: string, text: string) => {
  const [before, after] = [[...old], [...text]] // by code point, so that no emoji is cut in two
  const shorter = Math.min(before.length, after.length)
  let head = 0
  while (head < shorter && before[head] === after[head]) head++
  let tail = 0
  while (tail < shorter - head && before.at(-1 - tail) === after.at(-1 - tail)) tail++
  const start = before.slice(0, head).join('').length
  const end = old.length - before.slice(before.length - tail).join('').length
  return { start, end, piece: after.slice(head, after.length - tail).join('') }
}
