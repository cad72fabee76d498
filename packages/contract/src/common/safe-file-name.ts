import { isDeviceName } from './device-name'

const EXTENSION_MAX = 20
const LETTERS_MAX = 120
/** What Linux takes, with room for " (999)"; the other systems count letters and take more. */
const BYTES_MAX = 249

const lettersOf = (text: string): number => [...text].length
const bytesOf = (text: string): number => new TextEncoder().encode(text).length

/** A name under which a file can be stored on this PC, made from one that came from anywhere. */
export const safeFileName = (name: string): string => {
  const last = name.normalize('NFC').split(/[/\\]/).at(-1) ?? ''
  const plain = last.replace(/[\p{Cc}<>:"|?*]/gu, '_').replace(/^[.\s]+|[.\s]+$/g, '')
  return storableName(plain, BYTES_MAX, LETTERS_MAX)
}

/** A name without forbidden characters, made short enough and no device of Windows. It keeps its extension. */
export const storableName = (
  name: string,
  maxBytes: number,
  maxLetters = Number.POSITIVE_INFINITY,
): string => {
  const period = name.lastIndexOf('.')
  const hasExtension = period > 0 && lettersOf(name.slice(period)) <= EXTENSION_MAX
  const extension = hasExtension ? name.slice(period) : ''
  const stem = hasExtension ? name.slice(0, period) : name
  const fits = (start: string) =>
    bytesOf(start + extension) <= maxBytes && lettersOf(start + extension) <= maxLetters
  return (cutToFit(isDeviceName(stem) ? `_${stem}` : stem, fits) || 'file') + extension
}

/** Cuts between whole letters as the reader sees them. */
const cutToFit = (text: string, fits: (start: string) => boolean): string => {
  if (fits(text)) return text
  let kept = ''
  for (const { segment } of new Intl.Segmenter().segment(text)) {
    if (!fits(kept + segment)) break
    kept += segment
  }
  return kept.replace(/[.\s]+$/, '')
}
