/** No script puts more than a few on a letter. The browser takes seconds to place thousands. */
const PILED = /(\p{M}{10})\p{M}+/gu

/** Leaves out accents that are piled up on one letter. */
export const withoutPiledMarks = (text: string): string => text.replace(PILED, '$1')
