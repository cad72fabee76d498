import { cut } from './short-text'

/** Created on first use, since that takes long enough to slow the start. */
let segmenter: Intl.Segmenter | undefined

/** Splits a text into the characters that a reader sees (grapheme clusters). */
export const clustersOf = (text: string): string[] => {
  segmenter ??= new Intl.Segmenter()
  return Array.from(segmenter.segment(text), ({ segment }) => segment)
}

const SELECTOR = '[\\ufe0e\\ufe0f]?'
const EMOJI = `\\p{ExtPict}${SELECTOR}\\p{EMod}*`
const SIGN = '[\\p{L}\\p{N}\\p{P}\\p{S}\\p{Zs}\\p{M}]'
/**
 * Combining accents, the later letters of a Korean syllable, and letters that a mark joins to the one before, as in
 * Hindi.
 */
const ATTACHED = '(?:\\p{M}|[\\u1160-\\u11ff\\ud7b0-\\ud7ff]|(?<=\\p{M})\\p{L})'

const VISIBLE = new RegExp(
  `^(?![\\u2800\\p{DI}\\p{Cn}])(?:${EMOJI}(?:\\u200d${EMOJI})*|\\p{RI}{2}|${SIGN}${SELECTOR})(?:(?!\\p{DI})${ATTACHED})*$`,
  'u',
)

/**
 * Whether a character is a space or visible, with no invisible code point attached. `lines` also allows line breaks and
 * tabs.
 */
export const visibleCluster = (cluster: string, lines = false): boolean =>
  VISIBLE.test(cluster) || (lines && (cluster === '\n' || cluster === '\t'))

/**
 * Whether the reader sees everything in the text, so that it can neither hide nor fake anything. `lines` also allows
 * line breaks and tabs.
 */
export const isVisibleText = (text: string, lines = false): boolean =>
  text !== '' && clustersOf(text).every((cluster) => visibleCluster(cluster, lines))

/** Replaces each invisible character with a space. */
export const visibleOnly = (text: string): string =>
  clustersOf(text)
    .map((cluster) => (visibleCluster(cluster) ? cluster : ' '))
    .join('')

/** Makes a foreign name safe beside our own words: one line, without invisible characters. */
export const plainName = (name: string): string =>
  (/^[ -~가-힣]*$/.test(name) ? name : visibleOnly(name)).replace(/\s+/g, ' ').trim()

/** Like `plainName`, for a file or folder. A long name is cut in the middle, since its end shows the file type. */
export const plainFileName = (name: string, length = 120): string => {
  const plain = plainName(name)
  if (plain.length <= length) return plain
  const half = Math.floor(length / 2)
  return `${cut(plain, half)}…${plain.slice(-half).replace(/^[\uDC00-\uDFFF]/, '')}`
}
