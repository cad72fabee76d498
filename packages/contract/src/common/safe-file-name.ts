import { isDeviceName } from './device-name'

const EXTENSION_MAX = 20
const LETTERS_MAX = 120
/** Linux allows 255 bytes; this leaves room for " (999)". The other systems count characters and allow more. */
const BYTES_MAX = 249

const lettersOf = (text: string): number => [...text].length
const bytesOf = (text: string): number => new TextEncoder().encode(text).length

/** Turns any name from outside into a file name that is valid on this PC. */
export const safeFileName = (name: string): string => {
  const last = name.normalize('NFC').split(/[/\\]/).at(-1) ?? ''
  const plain = last.replace(/[\p{Cc}<>:"|?*]/gu, '_').replace(/^[.\s]+|[.\s]+$/g, '')
  return storableName(plain, BYTES_MAX, LETTERS_MAX)
}

/**
 * Shortens a name, keeps its extension, and avoids the device names of Windows. Callers remove forbidden characters
 * first.
 */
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

/** Cuts only between visible characters (grapheme clusters). */
const cutToFit = (text: string, fits: (start: string) => boolean): string => {
  if (fits(text)) return text
  let kept = ''
  for (const { segment } of new Intl.Segmenter().segment(text)) {
    if (!fits(kept + segment)) break
    kept += segment
  }
  return kept.replace(/[.\s]+$/, '')
}
