/**
 * Replaces the selection with words. A space separates them from the text around them; a block gets lines of its own.
 */
export const insertAt = (value: string, start: number, end: number, words: string, block = false) => {
  const before = value.slice(0, start)
  const after = value.slice(end)
  const [separator, separates] = block ? ['\n', /\n/] : [' ', /\s/]
  const leading = before === '' || separates.test(before.slice(-1)) ? '' : separator
  const trailing = separates.test(after.slice(0, 1)) ? '' : separator
  const piece = leading + words + trailing
  return { text: before + piece + after, caret: before.length + piece.length }
}
