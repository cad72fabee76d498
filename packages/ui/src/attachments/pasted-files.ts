import { UI } from '../texts'

/** With more in it, a text box lags at every key. */
const MOST_LETTERS = 100_000

/** What HTML holds besides words. */
const MARKUP = /<(head|style)\b.*?<\/\1>|<!--.*?-->|<[^>]*>|&nbsp;/gis

/**
 * The files of a paste. Spreadsheets and word processors copy words as a picture too, but whoever pastes them wants the
 * words. A very long text is pasted as a file.
 */
export const pastedFiles = (data: Pick<DataTransfer, 'files' | 'getData'>): File[] => {
  const words = data.getData('text/plain')
  if (words.length > MOST_LETTERS) return [new File([words], UI.pastedText, { type: 'text/plain' })]
  const hasWords =
    data.files.length > 0 && words.trim() && data.getData('text/html').replace(MARKUP, '').trim()
  return hasWords ? [] : [...data.files]
}
