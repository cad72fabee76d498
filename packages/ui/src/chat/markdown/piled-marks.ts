/** No script puts more than a few accents on a letter. The browser takes seconds to lay out thousands. */
const PILED = /(\p{M}{10})\p{M}+/gu

/** Keeps at most ten accents on one letter. */
export const withoutPiledMarks = (text: string): string => text.replace(PILED, '$1')
