// biome-ignore-all lint/suspicious/noControlCharactersInRegex: they are what is looked for

/** A bracketed paste: the two markers tell the program that the text between them was not typed. */
const PASTED = /^(\x1b\[200~)(.*)(\x1b\[201~)$/s
const KEYS = /[\x00-\x08\x0b\x0c\x0e-\x1f\x7f]/g

/**
 * Removes control characters from a bracketed paste. A web page can hide them in copied text. They would end the paste
 * early, and the shell would run the rest as typed commands.
 */
export const harmlessPaste = (data: string): string =>
  data.replace(PASTED, (_, start, text: string, end) => start + text.replace(KEYS, '') + end)
