import type { FrameMeta, FrameTransition } from '@pelmoria/contract'

/** The frame meta tag. The capture group is its `content`. */
export const FRAME_META = /<meta\s+name=["']pelmoria-frame["']\s+content=["']([^"']*)["']/i
export const META_SEARCH_LENGTH = 8192

const CARD_COMMENT = /^\s*<!--\s*@dsCard\s+group=["']([^"']*)["']/
const CARD_SEARCH_LENGTH = 512
const DEFAULT_WIDTH = 1440

const DECK = /^[\p{L}\p{N}_-]{1,40}$/u
const GROUP = /^[\p{L}\p{M}\p{N}_·-][\p{L}\p{M}\p{N}_· -]{0,39}$/u
const BOARD_FILE = /^(?!.*\.\.)[\p{L}\p{M}\p{N}_-][\p{L}\p{M}\p{N}_ .·-]{0,79}\.json$/iu

/** The group from an "@dsCard" comment at the start of the page. */
const cardGroup = (html: string): string | null => {
  const group = CARD_COMMENT.exec(html.slice(0, CARD_SEARCH_LENGTH))?.[1]?.trim() ?? ''
  return GROUP.test(group) ? group : null
}

/** Reads all entries of a page's frame meta tag. With `asSlide` the page counts as a slide, whatever its tag says. */
export const frameSize = (html: string, asSlide = false): FrameMeta => {
  const entries = (FRAME_META.exec(html.slice(0, META_SEARCH_LENGTH))?.[1] ?? '').split(',').map((entry) => {
    const [key = '', ...value] = entry.split('=')
    return { key: key.trim(), value: value.join('=').trim() }
  })
  const first = (name: RegExp, form: RegExp): string | null =>
    entries.find(({ key, value }) => name.test(key) && form.test(value))?.value ?? null
  const pixels = (name: RegExp, least: number, most: number): number | null => {
    const value = Number(first(name, /^\d+$/))
    return value >= least && value <= most ? value : null
  }

  const height = pixels(/^height$/i, 120, 8000)
  const deck = height === null ? null : first(/^deck$/, DECK)
  const inDeck = asSlide || deck !== null
  const transition = inDeck ? first(/^transition$/i, /^(?:fade|slide|none)$/i) : null
  return {
    width: pixels(/^width$/i, 240, 3840) ?? DEFAULT_WIDTH,
    height,
    deck,
    group: first(/^group$/, GROUP) ?? cardGroup(html),
    transition: transition === null ? null : (transition.toLowerCase() as FrameTransition),
    from: first(/^from$/i, BOARD_FILE),
    hidden: inDeck && first(/^hidden$/, /^1$/) !== null,
  }
}
