import { UI } from '../texts'

/** A text box with more characters lags at every key press. */
const MAX_TEXT_CHARS = 100_000

/** The parts of HTML that are not text. */
const MARKUP = /<(head|style)\b.*?<\/\1>|<!--.*?-->|<[^>]*>|&nbsp;/gis

/**
 * The files of a paste. Spreadsheets and word processors also copy text as an image, which is ignored. A very long text
 * becomes a file.
 */
export const pastedFiles = (data: Pick<DataTransfer, 'files' | 'getData'>): File[] => {
  const words = data.getData('text/plain')
  if (words.length > MAX_TEXT_CHARS) return [new File([words], UI.pastedText, { type: 'text/plain' })]
  const hasWords =
    data.files.length > 0 && words.trim() && data.getData('text/html').replace(MARKUP, '').trim()
  return hasWords ? [] : [...data.files]
}
