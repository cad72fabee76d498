/** The beginning of a text, without half a character at the end. */
export const cut = (text: string, length: number): string =>
  text.length <= length ? text : text.slice(0, length).replace(/[\uD800-\uDBFF]$/, '')

/** As `cut`, with a sign that something is missing. */
export const clip = (text: string, length: number): string =>
  text.length <= length ? text : `${cut(text, length)}…`

/** With "\uFFFD" for each half character, which no address can hold, and which programs such as Codex refuse in JSON. */
export const wellFormed = (text: string): string => text.replace(/\p{Cs}/gu, '\uFFFD')

export const oneLine = (text: string): string => text.replace(/\s+/g, ' ')
