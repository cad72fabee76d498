import { randomUUID } from 'node:crypto'
import { copyFileSync, linkSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs'
import path from 'node:path'
import { type CardImage, type CardReader, extensionOf, isUuid, typeOfName } from '@pelmoria/contract'
import { type Clock, renameWithRetrySync, writePrivateFile } from '../core'

const PENDING_NAME = /^([0-9a-f-]{36})\.(clova|claude|manual)\.(png|jpg|gif|webp)$/
const PHOTO_NAME = /^[0-9a-f-]{36}\.(png|jpg|gif|webp)$/
const PENDING_MS = 24 * 60 * 60_000

interface PhotoFile {
  file: string
  extension: string
}

export interface PendingScan extends PhotoFile {
  reader: CardReader
}

/** Stores the photos: unsaved scans in "pending", those of saved cards in "images". */
export class CardPhotos {
  private readonly pendingDir: string
  private readonly imagesDir: string

  constructor(
    folder: string,
    private readonly clock: Clock,
  ) {
    this.pendingDir = path.join(folder, 'pending')
    this.imagesDir = path.join(folder, 'images')
  }

  addScan({ mediaType, data }: CardImage, reader: CardReader): string {
    mkdirSync(this.pendingDir, { recursive: true })
    this.prune()
    const scanId = randomUUID()
    writePrivateFile(
      path.join(this.pendingDir, `${scanId}.${reader}.${extensionOf(mediaType)}`),
      Buffer.from(data, 'base64'),
    )
    return scanId
  }

  pending(scanId: unknown): PendingScan | undefined {
    if (!isUuid(scanId)) return undefined
    for (const name of this.pendingNames()) {
      const [, id, reader, extension] = PENDING_NAME.exec(name) ?? []
      if (id === scanId) return { file: path.join(this.pendingDir, name), reader, extension } as PendingScan
    }
    return undefined
  }

  /** Also stores the scan as the photo of a card. It stays pending until `dropScan`. */
  linkImage({ file }: PendingScan, name: string): void {
    const target = this.preparePath(name)
    rmSync(target, { force: true }) // A save that was killed may have left this file.
    try {
      linkSync(file, target)
    } catch {
      copyFileSync(file, target) // Some file systems have no hard links.
    }
  }

  /** Replaces the photo `name` with the scan, which is then no longer pending. */
  replaceImage({ file }: PendingScan, name: string): void {
    renameWithRetrySync(file, this.preparePath(name))
  }

  dropScan({ file }: PendingScan): void {
    attempt(() => rmSync(file))
  }

  unlinkImage(name: string | null): void {
    const photo = this.photo(name)
    if (photo) attempt(() => rmSync(photo.file))
  }

  /** Undefined for a name that the store did not create. */
  photo(name: string | null): PhotoFile | undefined {
    const [match, extension] = PHOTO_NAME.exec(name ?? '') ?? []
    return match && extension ? { file: path.join(this.imagesDir, match), extension } : undefined
  }

  read({ file }: PhotoFile): CardImage | null {
    return attempt(() => ({ mediaType: typeOfName(file), data: readFileSync(file, 'base64') })) ?? null
  }

  private prune(): void {
    for (const name of this.pendingNames()) {
      const file = path.join(this.pendingDir, name)
      attempt(() => this.clock.now() - statSync(file).mtimeMs > PENDING_MS && rmSync(file))
    }
  }

  private pendingNames(): string[] {
    return attempt(() => readdirSync(this.pendingDir)) ?? []
  }

  private preparePath(name: string): string {
    mkdirSync(this.imagesDir, { recursive: true })
    return path.join(this.imagesDir, name)
  }
}

const attempt = <Result>(run: () => Result): Result | undefined => {
  try {
    return run()
  } catch {
    return undefined // A file that cannot be read or deleted must not stop the work on its card.
  }
}
