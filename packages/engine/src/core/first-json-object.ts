/** The first JSON object inside a text that may have words around it. */
export const firstJsonObject = (text: string): string | undefined => {
  for (let start = text.indexOf('{'); start >= 0; start = text.indexOf('{', start + 1)) {
    const object = text.slice(start, objectEnd(text, start))
    try {
      JSON.parse(object)
      return object
    } catch {
      // The next brace may begin one.
    }
  }
  return undefined
}

/** The place after the brace that closes the one at `start`, or the end of the text. */
const objectEnd = (text: string, start: number): number => {
  let depth = 0
  let inString = false
  for (let at = start; at < text.length; at++) {
    const char = text[at]
    if (inString) {
      if (char === '\\') at++
      else if (char === '"') inString = false
    } else if (char === '"') inString = true
    else if (char === '{') depth++
    else if (char === '}' && --depth === 0) return at + 1
  }
  return text.length
}
