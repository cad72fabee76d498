// Finds JSON objects in a text that may have other words around them, such as an AI's answer.
import { parseJson } from '@pelmoria/contract'

/** The index of the brace that closes the one at `start`; -1 if there is none. */
const balancedEnd = (text: string, start: number): number => {
  let depth = 0
  let inString = false
  for (let at = start; at < text.length; at++) {
    const char = text[at]
    if (inString) {
      if (char === '\\') at++
      else if (char === '"') inString = false
    } else if (char === '"') inString = true
    else if (char === '{') depth++
    else if (char === '}' && --depth === 0) return at
  }
  return -1
}

/** The texts of the outermost valid JSON objects. */
function* objectTexts(text: string): Generator<string, undefined> {
  for (let start = text.indexOf('{'); start >= 0; start = text.indexOf('{', start + 1)) {
    const end = balancedEnd(text, start)
    const object = text.slice(start, end + 1)
    if (parseJson(object) === undefined) continue
    yield object
    start = end
  }
}

export const firstJsonObject = (text: string): string | undefined => objectTexts(text).next().value

export const jsonObjects = (text: string): unknown[] => [...objectTexts(text)].map(parseJson)
