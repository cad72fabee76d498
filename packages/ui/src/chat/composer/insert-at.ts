/** Replaces the selection, with a space on each side where none is. A block gets lines of its own. */
export const insertAt = (value: string, start: number, end: number, words: string, block = false) => {
  const before = value.slice(0, start)
  const after = value.slice(end)
  const [separator, separates] = block ? ['\n', /\n/] : [' ', /\s/]
  const setOff = before === '' || separates.test(before.slice(-1)) ? '' : separator
  const goesOn = separates.test(after.slice(0, 1)) ? '' : separator
  const piece = setOff + words + goesOn
  return { text: before + piece + after, caret: before.length + piece.length }
}
