import type { CardFields, CardImage, CardScan, EngineClient } from '@pelmoria/contract'
import { PageStore } from '../kit'
import { draftKeyOf, keptState } from '../unsaved'

interface ReviewState {
  /** That of a typed card has an empty id. */
  scan: CardScan
  busy?: 'saving' | 'reading'
  error?: string
  ended?: boolean
}

/** The engine may drop a scan after a day. */
const SCAN_KEPT_MS = 23 * 60 * 60_000

/** The latest review that was begun on each PC. */
const open = new Map<string, CardReview>()

/** What outlasts the window. The photo does not, but the engine has it for a day. */
interface KeptReview {
  scan: CardScan
  scannedAt: number
}

const keptOn = (pc: string) => keptState<KeptReview | undefined>(`${pc}:new`, undefined)

/** The photo that is being read on each PC. */
const reads = new Map<string, Promise<CardReview>>()

/**
 * What was read of a card, while the person corrects it. It outlives its form, which another tab may take away at any
 * time, and forms in several panels share it, so that it becomes one card.
 */
export class CardReview extends PageStore<ReviewState> {
  private readonly pc: string
  private scannedAt = Date.now()

  /** A typed card has no photo, and is kept from the first letter on. */
  constructor(
    private readonly client: EngineClient,
    scan: CardScan,
    readonly image?: CardImage,
  ) {
    super({ scan })
    this.pc = draftKeyOf(client, 'cards')
    this.subscribe(this.keep)
    if (!image) return
    open.set(this.pc, this)
    this.keep()
  }

  /** It goes on when its tab has gone, and a panel that opens meanwhile can wait for it too. */
  static read(client: EngineClient, photo: Promise<CardImage>): Promise<CardReview> {
    const pc = draftKeyOf(client, 'cards')
    const read = photo.then(
      async (image) => new CardReview(client, await client.call('cards.scan', { image }), image),
    )
    const end = () => void reads.delete(pc)
    reads.set(pc, read)
    read.then(end, end)
    return read
  }

  static beingReadOn(client: EngineClient): Promise<CardReview> | undefined {
    return reads.get(draftKeyOf(client, 'cards'))
  }

  static leftOn(client: EngineClient): CardReview | undefined {
    const pc = draftKeyOf(client, 'cards')
    const kept = open.has(pc) ? undefined : keptOn(pc).get()
    if (kept) {
      const review = new CardReview(client, kept.scan)
      review.scannedAt = kept.scannedAt
      open.set(pc, review)
    }
    return open.get(pc)
  }

  write(fields: CardFields): void {
    open.set(this.pc, this)
    this.set({ scan: { ...this.state.scan, fields } })
  }

  save(): Promise<void> {
    return this.work('saving', async () => {
      await this.keepPhoto()
      const { scanId, fields } = this.state.scan
      await this.client.call('cards.save', scanId ? { scanId, fields } : { fields })
      this.end()
    })
  }

  readAgain(image: CardImage): Promise<void> {
    return this.work('reading', async () => {
      const again = await this.client.call('cards.scan', { image, reader: 'claude' })
      const { fields } = this.state.scan
      this.scannedAt = Date.now()
      // The memo is the person's own, and no reader gives one.
      const read = again.reader === 'none' ? fields : { ...again.fields, memo: fields.memo }
      this.set({ scan: { ...again, fields: read } })
    })
  }

  end(): void {
    if (open.get(this.pc) === this) {
      open.delete(this.pc)
      keptOn(this.pc).set(undefined)
    }
    this.set({ ended: true })
  }

  private readonly keep = (): void => {
    if (open.get(this.pc) !== this) return
    const { scan } = this.state
    keptOn(this.pc).set({ scan, scannedAt: this.scannedAt })
  }

  /**
   * Hands the photo over once more when it may be gone, and does without one that went with an earlier window. The fields
   * stay as the person has them.
   */
  private async keepPhoto(): Promise<void> {
    if (Date.now() - this.scannedAt < SCAN_KEPT_MS) return
    const { scanId } = this.image
      ? await this.client.call('cards.scan', { image: this.image, reader: 'none' })
      : { scanId: '' }
    this.scannedAt = Date.now()
    this.set({ scan: { ...this.state.scan, scanId } })
  }

  private async work(busy: ReviewState['busy'], run: () => Promise<void>): Promise<void> {
    if (this.state.busy) return
    this.set({ busy, error: undefined })
    await run().catch(({ message }: Error) => this.set({ error: message }))
    this.set({ busy: undefined })
  }
}
