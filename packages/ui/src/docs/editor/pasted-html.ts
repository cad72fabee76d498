const PICTURE = /<img\b[^>]*?\sdata-address="([^"]*)"[^>]*>/g
const NOTE_NUMBER = /<a\b[^>]*\sdata-footnote-ref\b[^>]*>(.*?)<\/a>/g

/**
 * Changes HTML copied from a reading view into what a document can store. A picture gets its address instead of its
 * bytes. A footnote number becomes text, since its link points into the reading view.
 */
export const storableHtml = (html: string): string =>
  html
    .replace(PICTURE, (tag, address) => tag.replace(/\ssrc="[^"]*"/, () => ` src="${address}"`))
    .replace(NOTE_NUMBER, '[$1]')
