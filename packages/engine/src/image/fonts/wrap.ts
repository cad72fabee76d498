const letters = new Intl.Segmenter()

/**
 * Cuts a text into lines of at most `most` pixels: at its line breaks, then between words, then between letters.
 * `measure` gives the width of a text in pixels.
 */
export const wrap = (text: string, measure: (text: string) => number, most: number): string[] => {
  const lines: string[] = []
  // The blank behind a word may hang over the edge.
  const fits = (line: string) => measure(line.trimEnd()) <= most

  /** Begins a line. A word that is too wide fills lines of its own; what is left of it stays. */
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
