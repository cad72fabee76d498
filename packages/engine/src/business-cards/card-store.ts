import { randomUUID } from 'node:crypto'
import {
  type BusinessCard,
  CARD_FIELDS,
  type CardFields,
  type CardImage,
  type CardReader,
  isUuid,
} from '@pelmoria/contract'
import type { Clock, Db } from '../core'
import { checkCardImage, checkFields, hasContent } from './card-checks'
import { CardPhotos, type PendingScan } from './card-photos'
import { CARDS_STORE_COPY } from './texts'

interface Row extends CardFields {
  id: string
  /** The photo's file name. */
  image: string | null
  reader: CardReader
  created_at: number
  updated_at: number
}

interface CardStoreDeps {
  db: Db
  /** The folder for the cards' photos. */
  folder: string
  clock: Clock
  emit(): void
}

const CHANGING = [...CARD_FIELDS, 'image', 'updated_at']
const COLUMNS = ['id', ...CHANGING, 'reader', 'created_at']

const prepare = (db: Db) => ({
  all: db.prepare<[], Row>('SELECT * FROM card ORDER BY updated_at DESC, id'),
  one: db.prepare<[string], Row>('SELECT * FROM card WHERE id = ?'),
  put: db.prepare<Row>(
    `INSERT INTO card (${COLUMNS.join()}) VALUES (${COLUMNS.map((column) => `@${column}`).join()})
     ON CONFLICT (id) DO UPDATE SET ${CHANGING.map((column) => `${column} = @${column}`).join()}`,
  ),
  remove: db.prepare<[string]>('DELETE FROM card WHERE id = ?'),
})

const toCard = ({ image, created_at, updated_at, ...card }: Row): BusinessCard => ({
  ...card,
  hasImage: image !== null,
  createdAt: created_at,
  updatedAt: updated_at,
})

/** The business cards: a row for each, and its photo as a file. Ids and fields come from outside and are checked. */
export class CardStore {
  private readonly sql: ReturnType<typeof prepare>
  private readonly photos: CardPhotos

  constructor(private readonly deps: CardStoreDeps) {
    this.sql = prepare(deps.db)
    this.photos = new CardPhotos(deps.folder, deps.clock)
  }

  list(): BusinessCard[] {
    return this.sql.all.all().map(toCard)
  }

  /** Stores a photo until its card is saved, or for at least a day. Returns the scan id. */
  addScan(image: unknown, reader: CardReader): string {
    return this.photos.addScan(checkCardImage(image), reader)
  }

  save({ id, scanId, fields }: { id?: unknown; scanId?: unknown; fields?: unknown }): BusinessCard {
    const now = this.deps.clock.now()
    const old = id === undefined ? undefined : this.row(id)
    const checked = checkFields(fields, old)
    if (!hasContent(checked)) throw new Error(CARDS_STORE_COPY.empty)
    const scan = scanId === undefined ? undefined : this.pendingScan(scanId)

    const base = old ?? { id: randomUUID(), image: null, reader: scan?.reader ?? 'manual', created_at: now }
    const row = { ...base, ...checked, updated_at: now }
    if (scan) this.putWithPhoto(row, scan)
    else this.sql.put.run(row)
    this.deps.emit()
    return toCard(this.row(row.id))
  }

  remove(id: unknown): void {
    const row = this.row(id)
    this.sql.remove.run(row.id)
    this.photos.unlinkImage(row.image)
    this.deps.emit()
  }

  image({ id, scanId }: { id?: unknown; scanId?: unknown }): CardImage | null {
    const photo = id === undefined ? this.pendingScan(scanId) : this.photos.photo(this.row(id).image)
    return photo ? this.photos.read(photo) : null
  }

  /**
   * Stores a card with a new photo. Deletes the scan and the old photo only after the commit: a full disk shows only
   * then, and deleted files could not be restored.
   */
  private putWithPhoto(row: Row, scan: PendingScan): void {
    const image = `${row.id}.${scan.extension}`
    if (image === row.image) {
      this.sql.put.run(row)
      this.photos.replaceImage(scan, image)
      return
    }
    try {
      this.photos.linkImage(scan, image)
      this.sql.put.run({ ...row, image })
    } catch (error) {
      this.photos.unlinkImage(image)
      throw error
    }
    this.photos.dropScan(scan)
    this.photos.unlinkImage(row.image)
  }

  /** Throws if the card does not exist. */
  private row(id: unknown): Row {
    const row = isUuid(id) ? this.sql.one.get(id) : undefined
    if (!row) throw new Error(CARDS_STORE_COPY.noCard)
    return row
  }

  private pendingScan(scanId: unknown): PendingScan {
    const scan = this.photos.pending(scanId)
    if (!scan) throw new Error(CARDS_STORE_COPY.noScan)
    return scan
  }
}
