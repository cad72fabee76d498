import type { CardFields, CardImage, CardScan, EngineClient } from '@pelmoria/contract'
import { PageStore } from '../kit'
import { draftKeyOf, keptState } from '../unsaved'

interface ReviewState {
  /** A card that is typed by hand has an empty `scanId`. */
  scan: CardScan
  busy?: 'saving' | 'reading'
  error?: string
  ended?: boolean
}

/** The engine may delete a scan after a day. */
const SCAN_KEPT_MS = 23 * 60 * 60_000

/** The latest review on each PC. */
const latestReviews = new Map<string, CardReview>()

/** The part of a review that outlives the window. The photo is not stored, but the engine has it for a day. */
interface KeptReview {
  scan: CardScan
  scannedAt: number
}

const storedReview = (draftKey: string) => keptState<KeptReview | undefined>(`${draftKey}:new`, undefined)

/** The photo that is being read on each PC. */
const reads = new Map<string, Promise<CardReview>>()

/**
 * The fields read from a card's photo, while the person corrects them. The review outlives its form, whose tab can
 * disappear at any time. Forms in several panels share one review, so that it is saved as one card.
 */
export class CardReview extends PageStore<ReviewState> {
  private readonly draftKey: string
  private scannedAt = Date.now()

  /** A card that is typed by hand has no photo. It is stored from the first letter on. */
  constructor(
    private readonly client: EngineClient,
    scan: CardScan,
    readonly image?: CardImage,
  ) {
    super({ scan })
    this.draftKey = draftKeyOf(client, 'cards')
    this.subscribe(this.store)
    if (!image) return
    latestReviews.set(this.draftKey, this)
    this.store()
  }

  /** The scan continues after its tab has closed. A panel that opens meanwhile can wait for the same result. */
  static read(client: EngineClient, photo: Promise<CardImage>): Promise<CardReview> {
    const draftKey = draftKeyOf(client, 'cards')
    const read = photo.then(
      async (image) => new CardReview(client, await client.call('cards.scan', { image }), image),
    )
    const end = () => void reads.delete(draftKey)
    reads.set(draftKey, read)
    read.then(end, end)
    return read
  }

  static pendingRead(client: EngineClient): Promise<CardReview> | undefined {
    return reads.get(draftKeyOf(client, 'cards'))
  }

  static findUnfinished(client: EngineClient): CardReview | undefined {
    const draftKey = draftKeyOf(client, 'cards')
    const kept = latestReviews.has(draftKey) ? undefined : storedReview(draftKey).get()
    if (kept) {
      const review = new CardReview(client, kept.scan)
      review.scannedAt = kept.scannedAt
      latestReviews.set(draftKey, review)
    }
    return latestReviews.get(draftKey)
  }

  write(fields: CardFields): void {
    latestReviews.set(this.draftKey, this)
    this.set({ scan: { ...this.state.scan, fields } })
  }

  save(): Promise<void> {
    return this.whileBusy('saving', async () => {
      await this.renewScan()
      const { scanId, fields } = this.state.scan
      await this.client.call('cards.save', scanId ? { scanId, fields } : { fields })
      this.end()
    })
  }

  readAgain(image: CardImage): Promise<void> {
    return this.whileBusy('reading', async () => {
      const again = await this.client.call('cards.scan', { image, reader: 'claude' })
      const { fields } = this.state.scan
      this.scannedAt = Date.now()
      // Keep the person's own memo, which no reader fills in.
      const read = again.reader === 'none' ? fields : { ...again.fields, memo: fields.memo }
      this.set({ scan: { ...again, fields: read } })
    })
  }

  end(): void {
    if (latestReviews.get(this.draftKey) === this) {
      latestReviews.delete(this.draftKey)
      storedReview(this.draftKey).set(undefined)
    }
    this.set({ ended: true })
  }

  private readonly store = (): void => {
    if (latestReviews.get(this.draftKey) !== this) return
    const { scan } = this.state
    storedReview(this.draftKey).set({ scan, scannedAt: this.scannedAt })
  }

  /**
   * Sends the photo again if the engine may have deleted it. If the photo was lost with an earlier window, the card is
   * saved without one. The person's fields stay unchanged.
   */
  private async renewScan(): Promise<void> {
    if (Date.now() - this.scannedAt < SCAN_KEPT_MS) return
    const { scanId } = this.image
      ? await this.client.call('cards.scan', { image: this.image, reader: 'none' })
      : { scanId: '' }
    this.scannedAt = Date.now()
    this.set({ scan: { ...this.state.scan, scanId } })
  }

  private async whileBusy(busy: ReviewState['busy'], run: () => Promise<void>): Promise<void> {
    if (this.state.busy) return
    this.set({ busy, error: undefined })
    await run().catch(({ message }: Error) => this.set({ error: message }))
    this.set({ busy: undefined })
  }
}
