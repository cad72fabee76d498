import { randomBytes } from 'node:crypto'
import { mkdirSync, rmSync } from 'node:fs'
import path from 'node:path'
import type { SecretValue, VaultField } from '@pelmoria/contract'
import { readIfPresent, writePrivateFile } from '../core'
import { sealFile, unsealFile } from './sealed-file'
import type { VaultBody } from './vault-body'

/** Files with at least this many base64 characters are stored outside the body. */
const LARGE = 16_384

/** The ids of the large files that the body refers to. */
export const largeFilesOf = ({ items }: VaultBody): string[] =>
  items.flatMap(({ fields }) => fields.flatMap(({ apart }) => apart?.id ?? []))

const isLarge = ({ type, value }: VaultField) => type === 'file' && value.length >= LARGE

/** Whether large files are inside the body itself, as in one from an older version or one that is about to be saved. */
export const hasLargeFiles = ({ items }: VaultBody): boolean =>
  items.some(({ fields }) => fields.some(isLarge))

/**
 * Stores large secret files apart from the vault's main file (its "body"), so that saving the body does not write them
 * again. Each is encrypted with its own key, which is in the body. Such a file never changes: it is written before the
 * first body that refers to it, and removed after the first body that does not.
 */
export class LargeFiles {
  constructor(readonly folder: string) {}

  /** Moves the large files out of the body. */
  moveOut({ items }: VaultBody): void {
    for (const field of items.flatMap(({ fields }) => fields.filter(isLarge))) {
      const content = Buffer.from(field.value, 'base64')
      const id = randomBytes(16).toString('hex')
      const key = randomBytes(32)
      mkdirSync(this.folder, { recursive: true, mode: 0o700 })
      writePrivateFile(path.join(this.folder, id), sealFile(key, content))
      field.value = ''
      field.apart = { id, key: key.toString('base64'), size: content.length }
    }
  }

  /** Removes those files to which the body does not refer. */
  removeUnused(ids: readonly string[], body: VaultBody): void {
    const used = largeFilesOf(body)
    for (const id of ids.filter((one) => !used.includes(one))) {
      try {
        rmSync(path.join(this.folder, id), { force: true })
      } catch {
        // A file that remains cannot be decrypted any more: its key was in the old body.
      }
    }
  }

  /** A field's value. A large file is read only when its value is needed. */
  valueOf(item: string, { name, type, value, apart }: VaultField): SecretValue {
    if (!apart) return { name: item, field: name, type, value }
    return new LargeValue(item, name, apart.id, () => this.read(apart))
  }

  private read({ id, key }: NonNullable<VaultField['apart']>): string {
    const file = readIfPresent(path.join(this.folder, id))
    const content = file && unsealFile(Buffer.from(key, 'base64'), file)
    return content?.toString('base64') ?? ''
  }
}

/**
 * Reads the file only when its value is needed. `isDeepStrictEqual` compares two instances without reading their files.
 */
class LargeValue implements SecretValue {
  readonly type = 'file'
  readonly #read: () => string

  constructor(
    readonly name: string,
    readonly field: string,
    readonly id: string,
    read: () => string,
  ) {
    this.#read = read
  }

  get value(): string {
    return this.#read()
  }
}
