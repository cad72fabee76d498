// biome-ignore-all lint/suspicious/noControlCharactersInRegex: they are what is looked for

/** Pasted text between the marks with which a program tells it from typed keys. */
const PASTED = /^(\x1b\[200~)(.*)(\x1b\[201~)$/s
const KEYS = /[\x00-\x08\x0b\x0c\x0e-\x1f\x7f]/g

/**
 * What the view sends for a paste, without the keys that a page can hide in copied text. They would end the marked text
 * early, and the shell would run the rest unasked.
 */
export const harmlessPaste = (data: string): string =>
  data.replace(PASTED, (_, start, text: string, end) => start + text.replace(KEYS, '') + end)
