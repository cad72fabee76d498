import { MAX_SLIDES, SLIDES_DIR } from '@pelmoria/contract'
import { NEW_DECK_COPY, NEW_DECK_REQUEST as REQUEST } from './texts'

export interface NewDeckForm {
  topic: string
  count: number
  audience: string
  tone: string
  /** The deck whose theme is copied; null asks for a new theme. */
  theme: string | null
  /** The new deck's folder name. */
  slug: string
}

export const MIN_SLIDES = 3
export const MAX_SLUG = 40

const DECK_SLUG = /^[a-z0-9][a-z0-9-]{0,39}$/
const LAST_SUFFIX = 999

const cut = (slug: string, length: number) => slug.slice(0, length).replace(/-+$/, '')

/** A free folder name for a topic. Only Latin letters and digits are kept. */
export const slugOf = (topic: string, taken: readonly string[]): string => {
  const words = topic
    .normalize('NFKD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-/, '')
  const base = cut(words, MAX_SLUG) || 'deck'
  const names = new Set(taken.map((name) => name.toLowerCase()))
  for (let n = 1; n <= LAST_SUFFIX; n++) {
    const suffix = n === 1 ? '' : `-${n}`
    const candidate = cut(base, MAX_SLUG - suffix.length) + suffix
    if (!names.has(candidate)) return candidate
  }
  return base
}

export const deckFormError = (
  { topic, count, slug }: NewDeckForm,
  decks: readonly { name: string }[],
): string | undefined => {
  if (!topic.trim()) return NEW_DECK_COPY.needTopic
  if (!Number.isInteger(count) || count < MIN_SLIDES || count > MAX_SLIDES)
    return NEW_DECK_COPY.badCount(MIN_SLIDES, MAX_SLIDES)
  if (!DECK_SLUG.test(slug)) return NEW_DECK_COPY.badSlug
  return decks.some(({ name }) => name.toLowerCase() === slug) ? NEW_DECK_COPY.taken : undefined
}

const slideName = (n: number, count: number) => String(n).padStart(Math.max(2, String(count).length), '0')

/** What the person asks of the AI once the empty deck exists. */
export const newDeckPrompt = ({ topic, count, audience, tone, theme, slug }: NewDeckForm): string => {
  const dir = `${SLIDES_DIR}/${slug}`
  return [
    REQUEST.opening,
    REQUEST.folder(dir),
    REQUEST.topic(topic.trim()),
    REQUEST.count(count, dir, slideName(1, count), slideName(count, count)),
    audience.trim() && REQUEST.audience(audience.trim()),
    tone.trim() && REQUEST.tone(tone.trim()),
    theme === null ? REQUEST.newTheme(dir) : REQUEST.copiedTheme(theme),
    REQUEST.notes(dir),
    REQUEST.closing,
  ]
    .filter(Boolean)
    .join('\n')
}
