/** The beginning of a text. Never ends in half a surrogate pair. */
export const cut = (text: string, length: number): string =>
  text.length <= length ? text : text.slice(0, length).replace(/[\uD800-\uDBFF]$/, '')

/** Like `cut`, with "…" when something was cut off. */
export const clip = (text: string, length: number): string =>
  text.length <= length ? text : `${cut(text, length)}…`

/** Replaces each lone surrogate with "\uFFFD": URLs cannot encode it, and programs such as Codex refuse it in JSON. */
export const wellFormed = (text: string): string => text.replace(/\p{Cs}/gu, '\uFFFD')

export const oneLine = (text: string): string => text.replace(/\s+/g, ' ')
