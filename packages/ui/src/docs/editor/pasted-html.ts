const PICTURE = /<img\b[^>]*?\sdata-address="([^"]*)"[^>]*>/g
const NOTE_NUMBER = /<a\b[^>]*\sdata-footnote-ref\b[^>]*>(.*?)<\/a>/g

/**
 * What was copied from a reading view, as a document can hold it: a picture by its address instead of its bytes, and a
 * note's number, whose link leads into that view, as text.
 */
export const asWritten = (html: string): string =>
  html
    .replace(PICTURE, (tag, address) => tag.replace(/\ssrc="[^"]*"/, () => ` src="${address}"`))
    .replace(NOTE_NUMBER, '[$1]')
