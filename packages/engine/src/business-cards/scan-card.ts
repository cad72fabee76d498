/*
 * Turns one card photo into fields by trying its readers in turn: Clova when there is a key, then
 * Claude, then an empty result. Both helpers catch errors and return null for a failed attempt,
 * and that null is what moves `scanCard` on to the next reader. The photo is stored after the
 * reading, so that the store also learns which reader succeeded.
 */
import { type CardImage, type CardScan, EMPTY_CARD_FIELDS } from '@pelmoria/contract'
import { errorText } from '../core'
import { checkCardImage, hasContent } from './card-checks'
import type { CardAnswer, CardReading } from './card-reading'
import type { CardStore } from './card-store'
import type { ClovaRequest } from './clova'
import type { ClovaKey } from './clova-key'
import { SCAN_COPY } from './texts'

/** The languages of cards that Clova may read. Claude reads the others. */
const CLOVA_LANGUAGES = ['ko', 'en', 'ja']

interface ScanDeps {
  store: Pick<CardStore, 'addScan'>
  /** Never rejects. */
  keys(): Promise<ClovaKey | null>
  clova(request: ClovaRequest): Promise<CardReading>
  claude(image: CardImage): Promise<CardAnswer>
  log(kind: string, detail: Record<string, unknown>): void
}

type Read = Omit<CardScan, 'scanId'>

const NOTHING_READ: Read = { fields: EMPTY_CARD_FIELDS, reader: 'none', language: null, note: SCAN_COPY.none }

/**
 * Reads a card photo with the OCR service, or with Claude if there is no key or no result. Reader "claude" skips the
 * OCR service, "none" skips both. The photo is always stored.
 */
export const scanCard = async (
  deps: ScanDeps,
  params: { image?: unknown; reader?: unknown },
): Promise<CardScan> => {
  const image = checkCardImage(params.image)
  const skipsReaders = params.reader === 'none'
  const key = skipsReaders || params.reader === 'claude' ? null : await deps.keys()
  // A null key makes the first operand null without a call, so `??` goes on to Claude just as
  // after a failed Clova attempt. With reader "none" both operands are null and `NOTHING_READ`
  // remains.
  const read =
    (key && (await tryClova(deps, { ...key, image }))) ??
    (skipsReaders ? null : await tryClaude(deps, image, key !== null)) ??
    NOTHING_READ
  // The store gets 'manual' where the result says 'none'.
  return { scanId: deps.store.addScan(image, read.reader === 'none' ? 'manual' : read.reader), ...read }
}

const tryClova = async ({ clova, log }: ScanDeps, request: ClovaRequest): Promise<Read | null> => {
  try {
    const { fields, language } = await clova(request)
    // Both 'ko-KR' and 'KO_kr' give 'ko'. A null language gives '', which is not in the list, so
    // the card goes on to Claude even if Clova found fields.
    const [primary = ''] = language?.toLowerCase().split(/[-_]/) ?? []
    if (hasContent(fields) && CLOVA_LANGUAGES.includes(primary)) return { fields, reader: 'clova', language }
    log('cards.clova-fallback', { reason: hasContent(fields) ? 'language' : 'empty', language })
  } catch (error) {
    log('cards.clova-fallback', { reason: 'error', error: errorText(error) })
  }
  // Reached after an error, an empty card or an unlisted language, each logged with its reason.
  return null
}

const tryClaude = async (
  { claude, log }: ScanDeps,
  image: CardImage,
  afterClova: boolean,
): Promise<Read | null> => {
  try {
    const answer = await claude(image)
    if (answer.ok) return { fields: answer.fields, reader: 'claude', language: answer.language }
    log('cards.claude-failed', { error: answer.error, afterClova })
  } catch (error) {
    log('cards.claude-failed', { error: errorText(error), afterClova })
  }
  return null
}
