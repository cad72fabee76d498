import { createHash, randomBytes } from 'node:crypto'
import { fields, isRecord, texts } from '@pelmoria/contract'
import { equalBytes, toB64Url } from '../bytes'
import { readSecretFile, writeSecretFile } from '../secret-file'

export interface PairedDevice {
  id: string
  /** Hex SHA-256 of the token's text. The token itself is never stored. */
  tokenHash: string
  label: string
  ownerUserId: string
  pairedAt: number
  lastSeenAt: number | null
}

interface Stored {
  devices: readonly PairedDevice[]
  revokeOutbox: readonly string[]
  /** The data folder was copied from another PC, so its devices were removed, and none has paired since. */
  pairAgain?: boolean
}

const EMPTY: Stored = { devices: [], revokeOutbox: [] }

const hashOf = (token: string) => createHash('sha256').update(token).digest()

const isDevice = (entry: unknown): entry is PairedDevice =>
  isRecord(entry) && typeof entry.id === 'string' && typeof entry.tokenHash === 'string'

const load = (file: string): Stored => {
  const { devices, revokeOutbox, pairAgain } = fields(readSecretFile(file))
  return Array.isArray(devices)
    ? { devices: devices.filter(isDevice), revokeOutbox: texts(revokeOutbox), pairAgain: pairAgain === true }
    : EMPTY
}

/**
 * The phones and PCs paired with this PC. A change takes effect only once it is saved. While the file cannot be read,
 * the lists are empty, and `validate` and every change throw.
 */
export class DeviceRegistry {
  readonly #file: string
  readonly #now: () => number
  #stored: Stored | undefined

  constructor(file: string, now: () => number = Date.now) {
    this.#file = file
    this.#now = now
  }

  /** Removed devices that still have to be reported to the relay. */
  get revokeOutbox(): readonly string[] {
    return this.#readOrEmpty().revokeOutbox
  }

  /** While false, an empty list does not mean that no device is paired. */
  get readable(): boolean {
    this.#readOrEmpty()
    return this.#stored !== undefined
  }

  /** Whether the devices must pair again, since the data folder was copied from another PC. */
  get pairAgain(): boolean {
    return this.#readOrEmpty().pairAgain === true
  }

  list(ownerUserId: string | null | undefined): PairedDevice[] {
    return ownerUserId
      ? this.#readOrEmpty().devices.filter((device) => device.ownerUserId === ownerUserId)
      : []
  }

  get(id: string): PairedDevice | undefined {
    return this.#readOrEmpty().devices.find((device) => device.id === id)
  }

  validate(token: string): PairedDevice | undefined {
    const hash = hashOf(token)
    return this.#read().devices.find((device) => equalBytes(Buffer.from(device.tokenHash, 'hex'), hash))
  }

  add(label: string, ownerUserId: string): { device: PairedDevice; token: string } {
    const token = toB64Url(randomBytes(32))
    const device = {
      id: `dev_${toB64Url(randomBytes(12))}`,
      tokenHash: hashOf(token).toString('hex'),
      label,
      ownerUserId,
      pairedAt: this.#now(),
      lastSeenAt: null,
    }
    this.#save({ devices: [...this.#read().devices, device], pairAgain: false })
    return { device, token }
  }

  /** Saves the current time as the device's last visit. */
  touch(id: string): void {
    if (!this.get(id)) return
    const lastSeenAt = this.#now()
    this.#save({
      devices: this.#read().devices.map((device) => (device.id === id ? { ...device, lastSeenAt } : device)),
    })
  }

  revoke(id: string, tellRelay = true): void {
    const { devices, revokeOutbox } = this.#read()
    this.#save({
      devices: devices.filter((device) => device.id !== id),
      revokeOutbox: tellRelay && !revokeOutbox.includes(id) ? [...revokeOutbox, id] : revokeOutbox,
    })
  }

  /** Removes all devices, because the file was copied from another PC, where they stay paired. */
  startOver(): void {
    const { devices, pairAgain } = this.#read()
    this.#save({ devices: [], revokeOutbox: [], pairAgain: pairAgain || devices.length > 0 })
  }

  /** Called when the relay has revoked the device. */
  revokeDelivered(id: string): void {
    this.#save({ revokeOutbox: this.#read().revokeOutbox.filter((waiting) => waiting !== id) })
  }

  #read(): Stored {
    this.#stored ??= load(this.#file)
    return this.#stored
  }

  #readOrEmpty(): Stored {
    try {
      return this.#read()
    } catch {
      return EMPTY // the next access reads the file again
    }
  }

  #save(change: Partial<Stored>): void {
    const next = { ...this.#read(), ...change }
    writeSecretFile(this.#file, JSON.stringify({ v: 1, ...next }))
    this.#stored = next
  }
}
