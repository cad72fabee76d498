const letters = new Intl.Segmenter()

/**
 * Splits a text into lines of at most `most` pixels: at its line breaks, then between words, then between letters.
 * `measure` returns the width of a text in pixels.
 */
export const wrap = (text: string, measure: (text: string) => number, most: number): string[] => {
  const lines: string[] = []
  // A blank at the end of a line may stand beyond the edge.
  const fits = (line: string) => measure(line.trimEnd()) <= most

  /** Starts a line with a word. A word that is too wide is split; its last part remains as the start of the line. */
  const begin = (word: string): string => {
    if (fits(word)) return word
    let piece = ''
    for (const { segment } of letters.segment(word)) {
      if (piece && !fits(piece + segment)) {
        lines.push(piece)
        piece = ''
      }
      piece += segment
    }
    return piece
  }

  for (const paragraph of text.split(/\r?\n/)) {
    let line = ''
    for (const word of paragraph.split(/(?<= )/)) {
      if (fits(line + word)) {
        line += word
      } else {
        if (line.trim()) lines.push(line.trimEnd())
        line = begin(word.trimStart())
      }
    }
    lines.push(line.trimEnd())
  }
  return lines
}
