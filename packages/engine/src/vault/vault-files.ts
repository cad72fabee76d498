import { randomBytes } from 'node:crypto'
import { existsSync, mkdirSync, renameSync, statSync } from 'node:fs'
import path from 'node:path'
import type { VaultState } from '@pelmoria/contract'
import { type Core, readIfPresent, writePrivateFile } from '../core'
import { hasLargeFiles, LargeFiles, largeFilesOf } from './large-files'
import type { Sealer } from './sealer'
import { VAULT_STORE_COPY } from './texts'
import { decryptBody, emptyBody, encryptBody, type VaultBody } from './vault-body'

/** The setting with the number of the latest vault file. A file with a lower number is an older copy. */
const GENERATION = 'vault.gen'
const KEY_BYTES = 32

export interface VaultFilesDeps extends Pick<Core, 'dataDir' | 'settings' | 'clock' | 'log'> {
  sealer?: Sealer
}

/** `key` is missing until the first write. */
type Opened = { state: 'ok'; key?: Buffer; body: VaultBody } | { state: Exclude<VaultState, 'ok'> }

/** The body to change. Nothing is written before `save`. */
interface VaultEdit {
  body: VaultBody
  save(): void
}

export const vaultFolder = (dataDir: string): string => path.join(dataDir, 'vault')

/** The encrypted key, the encrypted body and the large files. Key and body are read again for every operation. */
export class VaultFiles {
  readonly folder: string
  private readonly keyFile: string
  private readonly bodyFile: string
  readonly largeFiles: LargeFiles
  private cachedKey?: { text: string; key: Buffer }
  private corruptLogged = false
  /**
   * Generation of an older vault copy whose corrected body could not be stored yet. Keeps each `open` from logging
   * the rollback again.
   */
  private unrepairedGen?: number
  private unreportedRollback = false

  constructor(private readonly deps: VaultFilesDeps) {
    this.folder = vaultFolder(deps.dataDir)
    this.keyFile = path.join(this.folder, 'vault.key')
    this.bodyFile = path.join(this.folder, 'vault.bin')
    this.largeFiles = new LargeFiles(path.join(this.folder, 'files'))
  }

  hasKey(): boolean {
    return existsSync(this.keyFile)
  }

  async ready(): Promise<void> {
    await this.deps.sealer?.ready?.()
  }

  /**
   * Decrypts the vault. If the file is an older copy, removes its grants; if an older version wrote it, converts it.
   * Either result is stored.
   */
  open(): Opened {
    const { sealer } = this.deps
    const stored = sealer?.available() && this.readFiles()
    if (!sealer || !stored) return { state: 'unavailable' }
    const { keyText, bytes } = stored
    if (keyText === undefined) return bytes ? { state: 'foreign' } : { state: 'ok', body: emptyBody() }

    const key = this.unseal(sealer, keyText)
    if (typeof key === 'string') return { state: key }
    if (!bytes) return { state: 'ok', key, body: emptyBody() }

    const body = decryptBody(key, bytes)
    if (!body) {
      if (!this.corruptLogged) this.deps.log('vault.corrupt', null, {})
      this.corruptLogged = true
      return { state: 'corrupt' }
    }
    const isOlderCopy = body.gen < this.storedGeneration()
    if (isOlderCopy) this.dropGrants(body)
    const isCurrent = !isOlderCopy && !hasLargeFiles(body)
    return { state: 'ok', key, body: isCurrent ? body : this.rewrite(key, body) }
  }

  /** The body; undefined if the vault is closed. */
  read(): VaultBody | undefined {
    const opened = this.open()
    return opened.state === 'ok' ? opened.body : undefined
  }

  /** Throws if the vault is unavailable or corrupt. For a vault of another user or PC, returns an empty body. */
  openForEdit(): VaultEdit {
    const opened = this.open()
    if (opened.state === 'unavailable' || opened.state === 'corrupt') {
      throw new Error(VAULT_STORE_COPY[opened.state])
    }
    const { key, body } = opened.state === 'ok' ? opened : { key: undefined, body: emptyBody() }
    const idsBefore = largeFilesOf(body)
    const save = () => {
      const saved = this.write(key ?? this.createVault(), body)
      this.largeFiles.removeUnused(idsBefore, saved)
    }
    return { body, save }
  }

  /** Whether an older copy of the file was found, and its grants removed, since the last call. */
  takeRollback(): boolean {
    const wasRolledBack = this.unreportedRollback
    this.unreportedRollback = false
    return wasRolledBack
  }

  /** Changes whenever one of the files changes. */
  stamp(): string {
    return [this.keyFile, this.bodyFile].map(fileStamp).join('|')
  }

  private readFiles() {
    try {
      return { keyText: readIfPresent(this.keyFile)?.toString().trim(), bytes: readIfPresent(this.bodyFile) }
    } catch {
      return undefined // not "missing": a locked file would then be replaced by a new vault
    }
  }

  private unseal(sealer: Sealer, text: string): Buffer | 'foreign' | 'unavailable' {
    if (this.cachedKey?.text === text) return this.cachedKey.key
    try {
      const key = Buffer.from(sealer.open(Buffer.from(text, 'base64')), 'base64')
      if (key.length !== KEY_BYTES) return 'foreign'
      this.cachedKey = { text, key }
      return key
    } catch {
      return sealerWorks(sealer) ? 'foreign' : 'unavailable'
    }
  }

  /** Removes all grants of an older copy, since the person may have revoked some of them later. */
  private dropGrants(body: VaultBody): void {
    for (const item of body.items) item.grants = []
    body.chatGrants = []
    this.unreportedRollback = true
    if (this.unrepairedGen !== body.gen) this.deps.log('vault.rollback', null, { items: body.items.length })
  }

  /** Stores the corrected body of an older copy, or of a file that an older version wrote. */
  private rewrite(key: Buffer, body: VaultBody): VaultBody {
    try {
      return this.write(key, body)
    } catch {
      this.unrepairedGen = body.gen // the next open tries again
      return body
    }
  }

  /** Creates a new key. Existing files belong to another user or PC and are renamed. */
  private createVault(): Buffer {
    const key = randomBytes(KEY_BYTES)
    const text = this.seal(key.toString('base64'))
    mkdirSync(this.folder, { recursive: true, mode: 0o700 })
    const day = new Date(this.deps.clock.now()).toISOString().slice(0, 10)
    for (const file of [this.keyFile, this.bodyFile, this.largeFiles.folder].filter(existsSync)) {
      renameSync(file, `${file}.orphan-${day}-${randomBytes(3).toString('hex')}`)
    }
    writePrivateFile(this.keyFile, text)
    this.cachedKey = { text, key }
    return key
  }

  private seal(text: string): string {
    const { sealer } = this.deps
    if (!sealer || !sealerWorks(sealer)) throw new Error(VAULT_STORE_COPY.unavailable)
    return sealer.seal(text).toString('base64')
  }

  private write(key: Buffer, body: VaultBody): VaultBody {
    const gen = Math.max(body.gen, this.storedGeneration()) + 1
    const next = { ...structuredClone(body), gen }
    try {
      this.largeFiles.moveOut(next)
      writePrivateFile(this.bodyFile, encryptBody(key, next))
    } catch (error) {
      this.largeFiles.removeUnused(largeFilesOf(next), body)
      throw error
    }
    this.unrepairedGen = undefined
    try {
      this.deps.settings.set(GENERATION, String(gen))
    } catch {
      // Ignore a failure: the change is stored, and a file with a higher generation than the setting is accepted.
    }
    return next
  }

  private storedGeneration(): number {
    const gen = Number(this.deps.settings.get(GENERATION))
    return Number.isSafeInteger(gen) && gen > 0 ? gen : 0
  }
}

const sealerWorks = (sealer: Sealer): boolean => {
  const probe = randomBytes(8).toString('hex')
  try {
    return sealer.open(sealer.seal(probe)) === probe
  } catch {
    return false
  }
}

const fileStamp = (file: string): string => {
  try {
    const { mtimeMs, size } = statSync(file)
    return `${mtimeMs}:${size}`
  } catch {
    return '-'
  }
}
