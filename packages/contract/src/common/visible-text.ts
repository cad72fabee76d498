import { cut } from './short-text'

/** Made on its first use, since that takes long enough to be noticed at a start. */
let segmenter: Intl.Segmenter | undefined

/** The characters of a text as its reader counts them. */
export const clustersOf = (text: string): string[] => {
  segmenter ??= new Intl.Segmenter()
  return Array.from(segmenter.segment(text), ({ segment }) => segment)
}

const SELECTOR = '[\\ufe0e\\ufe0f]?'
const EMOJI = `\\p{ExtPict}${SELECTOR}\\p{EMod}*`
const SIGN = '[\\p{L}\\p{N}\\p{P}\\p{S}\\p{Zs}\\p{M}]'
/** Accents, the later parts of a Korean syllable, and letters that a mark joins. */
const ATTACHED = '(?:\\p{M}|[\\u1160-\\u11ff\\ud7b0-\\ud7ff]|(?<=\\p{M})\\p{L})'

const VISIBLE = new RegExp(
  `^(?![\\u2800\\p{DI}\\p{Cn}])(?:${EMOJI}(?:\\u200d${EMOJI})*|\\p{RI}{2}|${SIGN}${SELECTOR})(?:(?!\\p{DI})${ATTACHED})*$`,
  'u',
)

/** Whether a character is a space or shows ink, with nothing unseen attached to it. */
export const visibleCluster = (cluster: string, lines = false): boolean =>
  VISIBLE.test(cluster) || (lines && (cluster === '\n' || cluster === '\t'))

/**
 * Whether the reader sees all that the text holds, so that it can neither hide nor pretend anything. With `lines`, it
 * may have line breaks and tabs.
 */
export const isVisibleText = (text: string, lines = false): boolean =>
  text !== '' && clustersOf(text).every((cluster) => visibleCluster(cluster, lines))

/** The text with a blank in the place of each character that is not visible. */
export const visibleOnly = (text: string): string =>
  clustersOf(text)
    .map((cluster) => (visibleCluster(cluster) ? cluster : ' '))
    .join('')

/** A name as it may stand beside our own words: on one line, and with nothing in it that its reader does not see. */
export const plainName = (name: string): string =>
  (/^[ -~가-힣]*$/.test(name) ? name : visibleOnly(name)).replace(/\s+/g, ' ').trim()

/** The same of a file or folder. The end tells what kind of file it is, so a long name loses its middle. */
export const plainFileName = (name: string, length = 120): string => {
  const plain = plainName(name)
  if (plain.length <= length) return plain
  const half = Math.floor(length / 2)
  return `${cut(plain, half)}…${plain.slice(-half).replace(/^[\uDC00-\uDFFF]/, '')}`
}
