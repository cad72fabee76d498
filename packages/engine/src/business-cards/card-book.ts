import { mkdirSync } from 'node:fs'
import path from 'node:path'
import type { CardImage, CardScan } from '@pelmoria/contract'
import type { Core } from '../core'
import type { CardKeys } from '../vault'
import type { CardAnswer, CardReading } from './card-reading'
import { CardStore } from './card-store'
import { type ClovaRequest, readWithClova } from './clova'
import { OcrKeys } from './ocr-keys'
import { scanCard } from './scan-card'

export interface CardsWorld {
  /** The encrypted key of the OCR service for business cards. */
  cardKeys?: CardKeys
  /** Replaces the address of the OCR service in tests. */
  cardOcrOrigin?: string
  /** Replaces the OCR service. */
  cardsClova?(request: ClovaRequest): Promise<CardReading>
}

export interface CardBookNeeds {
  world: CardsWorld
  readCard(request: { image: CardImage; cwd: string }): Promise<CardAnswer>
}

/** The card store, the readers of card photos, and the reads that are running. */
export class CardBook {
  readonly store: CardStore
  readonly keys: OcrKeys
  private readonly folder: string
  private readonly stopping = new AbortController()
  private readonly reads = new Set<Promise<unknown>>()

  constructor(
    private readonly core: Core,
    private readonly needs: CardBookNeeds,
  ) {
    const { db, clock, dataDir } = core
    this.folder = path.join(dataDir, 'cards')
    this.store = new CardStore({ db, clock, folder: this.folder, emit: () => this.emitChanged() })
    this.keys = new OcrKeys(needs.world.cardKeys)
  }

  emitChanged(): void {
    this.core.emit({ type: 'cards.changed' })
  }

  scan(params: { image?: unknown; reader?: unknown }): Promise<CardScan> {
    return scanCard(
      {
        store: this.store,
        keys: () => this.keys.get(),
        clova: (request) => this.read(() => this.askClova(request)),
        claude: (image) => this.read(() => this.askClaude(image)),
        log: (kind, detail) => this.core.log(kind, null, detail),
      },
      params,
    )
  }

  /** Resolves when all reads have ended. Does not wait for a keychain that the person has yet to unlock. */
  async stop(): Promise<void> {
    this.stopping.abort()
    await Promise.allSettled(this.reads)
  }

  private read<Answer>(start: () => Promise<Answer>): Promise<Answer> {
    this.stopping.signal.throwIfAborted()
    const answer = start().finally(() => this.reads.delete(answer))
    this.reads.add(answer)
    return answer
  }

  private askClova(request: ClovaRequest): Promise<CardReading> {
    const { cardsClova, cardOcrOrigin: origin } = this.needs.world
    return (
      cardsClova?.(request) ??
      readWithClova(request, { clock: this.core.clock, origin, signal: this.stopping.signal })
    )
  }

  private askClaude(image: CardImage): Promise<CardAnswer> {
    mkdirSync(this.folder, { recursive: true })
    return this.needs.readCard({ image, cwd: this.folder })
  }
}
