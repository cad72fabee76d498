/** Control characters, and marks that change the writing direction. */
const UNSEEN = /[\p{Cc}\u200e\u200f\u202a-\u202e\u2066-\u2069]/gu

/** Makes a text from another computer safe to show, with at most `limit` code points. */
export const clean = (text: string, limit: number): string =>
  [...text.replace(UNSEEN, '').trim()].slice(0, limit).join('')

/** The last folder name in a path of any operating system. */
export const leaf = (folder: string): string => folder.split(/[/\\]/).findLast(Boolean) ?? folder
