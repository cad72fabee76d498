import { randomBytes } from 'node:crypto'
import { existsSync, mkdirSync, renameSync, statSync } from 'node:fs'
import path from 'node:path'
import type { VaultState } from '@pelmoria/contract'
import { type Core, readIfPresent, writePrivateFile } from '../core'
import type { Sealer } from './sealer'
import { VAULT_STORE_COPY } from './texts'
import { copyOf, decryptBody, emptyBody, encryptBody, type VaultBody } from './vault-body'

const GENERATION = 'vault.gen'
const KEY_BYTES = 32

export interface VaultFilesDeps extends Pick<Core, 'dataDir' | 'settings' | 'clock' | 'log'> {
  sealer?: Sealer
}

/** There is no key before the first write. */
type Opened = { state: 'ok'; key?: Buffer; body: VaultBody } | { state: Exclude<VaultState, 'ok'> }

/** The body to change. No file is touched until `save`. */
interface VaultEdit {
  body: VaultBody
  save(): void
}

export const vaultFolder = (dataDir: string): string => path.join(dataDir, 'vault')

/** The vault's two files: the sealed key and the encrypted body. The files are read anew for every operation. */
export class VaultFiles {
  readonly folder: string
  private readonly keyFile: string
  private readonly bodyFile: string
  private unsealed?: { text: string; key: Buffer }
  /** The last body, since decoding one with large files takes long. */
  private decoded?: { key: Buffer; bytes: Buffer; body: VaultBody }
  private corruptLogged = false
  /** The generation of an older copy whose repair could not be written yet. */
  private unrepaired?: number
  private rollbackUntold = false

  constructor(private readonly deps: VaultFilesDeps) {
    this.folder = vaultFolder(deps.dataDir)
    this.keyFile = path.join(this.folder, 'vault.key')
    this.bodyFile = path.join(this.folder, 'vault.bin')
  }

  hasKey(): boolean {
    return existsSync(this.keyFile)
  }

  async ready(): Promise<void> {
    await this.deps.sealer?.ready?.()
  }

  open(): Opened {
    const { sealer } = this.deps
    const stored = sealer?.available() && this.readFiles()
    if (!sealer || !stored) return { state: 'unavailable' }
    const { keyText, bytes } = stored
    if (keyText === undefined) return bytes ? { state: 'foreign' } : { state: 'ok', body: emptyBody() }

    const key = this.unseal(sealer, keyText)
    if (typeof key === 'string') return { state: key }
    if (!bytes) return { state: 'ok', key, body: emptyBody() }

    const body = this.decode(key, bytes)
    if (!body) {
      if (!this.corruptLogged) this.deps.log('vault.corrupt', null, {})
      this.corruptLogged = true
      return { state: 'corrupt' }
    }
    if (body.gen < this.storedGeneration()) this.dropGrants(key, body)
    return { state: 'ok', key, body }
  }

  /** The body, unless the vault is closed. */
  read(): VaultBody | undefined {
    const opened = this.open()
    return opened.state === 'ok' ? opened.body : undefined
  }

  /** Fails for a vault that is unavailable or corrupt. A foreign one is edited as an empty one. */
  edit(): VaultEdit {
    const opened = this.open()
    if (opened.state === 'unavailable' || opened.state === 'corrupt') {
      throw new Error(VAULT_STORE_COPY[opened.state])
    }
    const { key, body } = opened.state === 'ok' ? opened : { key: undefined, body: emptyBody() }
    return { body, save: () => this.write(key ?? this.startVault(), body) }
  }

  /** Whether grants were dropped for an older copy of the file since this was last asked. */
  takeRollback(): boolean {
    const untold = this.rollbackUntold
    this.rollbackUntold = false
    return untold
  }

  /** Changes whenever one of the files does. */
  stamp(): string {
    return [this.keyFile, this.bodyFile].map(fileStamp).join('|')
  }

  private readFiles() {
    try {
      return { keyText: readIfPresent(this.keyFile)?.toString().trim(), bytes: readIfPresent(this.bodyFile) }
    } catch {
      return undefined // Counted as missing, a locked file would be replaced by a new vault.
    }
  }

  private decode(key: Buffer, bytes: Buffer): VaultBody | null {
    const { decoded } = this
    if (decoded?.key.equals(key) && decoded.bytes.equals(bytes)) return copyOf(decoded.body)
    const body = decryptBody(key, bytes)
    if (body) this.decoded = { key, bytes, body: copyOf(body) }
    return body
  }

  private unseal(sealer: Sealer, text: string): Buffer | 'foreign' | 'unavailable' {
    if (this.unsealed?.text === text) return this.unsealed.key
    try {
      const key = Buffer.from(sealer.open(Buffer.from(text, 'base64')), 'base64')
      if (key.length !== KEY_BYTES) return 'foreign'
      this.unsealed = { text, key }
      return key
    } catch {
      return works(sealer) ? 'foreign' : 'unavailable'
    }
  }

  /** An older copy may hold grants that the person has revoked since. */
  private dropGrants(key: Buffer, body: VaultBody): void {
    for (const item of body.items) item.grants = []
    body.chatGrants = []
    this.rollbackUntold = true
    if (this.unrepaired !== body.gen) this.deps.log('vault.rollback', null, { items: body.items.length })
    try {
      this.write(key, body)
    } catch {
      this.unrepaired = body.gen // The next open tries again; until then the grants are dropped in memory.
    }
  }

  /** Makes a new key. Files that are there already belong to somebody else and are moved aside. */
  private startVault(): Buffer {
    const key = randomBytes(KEY_BYTES)
    const text = this.seal(key.toString('base64'))
    mkdirSync(this.folder, { recursive: true, mode: 0o700 })
    const day = new Date(this.deps.clock.now()).toISOString().slice(0, 10)
    for (const file of [this.keyFile, this.bodyFile].filter(existsSync)) {
      renameSync(file, `${file}.orphan-${day}-${randomBytes(3).toString('hex')}`)
    }
    writePrivateFile(this.keyFile, text)
    this.unsealed = { text, key }
    return key
  }

  private seal(text: string): string {
    const { sealer } = this.deps
    if (!sealer || !works(sealer)) throw new Error(VAULT_STORE_COPY.unavailable)
    return sealer.seal(text).toString('base64')
  }

  private write(key: Buffer, body: VaultBody): void {
    const gen = Math.max(body.gen, this.storedGeneration()) + 1
    const bytes = encryptBody(key, { ...body, gen })
    writePrivateFile(this.bodyFile, bytes)
    body.gen = gen
    this.decoded = { key, bytes, body: copyOf(body) }
    this.unrepaired = undefined
    try {
      this.deps.settings.set(GENERATION, String(gen))
    } catch {
      // The change is stored. A file that is ahead of the setting opens normally.
    }
  }

  private storedGeneration(): number {
    const gen = Number(this.deps.settings.get(GENERATION))
    return Number.isSafeInteger(gen) && gen > 0 ? gen : 0
  }
}

const works = (sealer: Sealer): boolean => {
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
