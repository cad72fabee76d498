import { isDeepStrictEqual } from 'node:util'
import type { SecretValue } from '@pelmoria/contract'
import type { Clock } from '../../core'
import { SecretScanner } from './secret-scanner'

/** A closed vault is asked again only after this time, since every tool call needs the scanner. */
const BACK_OFF_MS = 30_000
const NO_SCAN = new SecretScanner([])

/** Keeps the scanner of the leak check until the vault changes. */
export class ScannerCache {
  private vaultScan: SecretScanner | null = null
  /** The last one that was built, which outlives a drop: most writes change no value. */
  private built = { values: [] as readonly SecretValue[], scanner: NO_SCAN }
  private vaultClosedAt = Number.NEGATIVE_INFINITY

  constructor(
    private readonly store: { secretValues(): SecretValue[] | null },
    private readonly clock: Pick<Clock, 'now'>,
  ) {}

  /** It finds nothing while the vault is closed. */
  vaultScanner(): SecretScanner {
    if (this.vaultScan) return this.vaultScan
    if (this.clock.now() - this.vaultClosedAt < BACK_OFF_MS) return NO_SCAN
    const values = this.store.secretValues()
    if (values) this.vaultScan = this.scannerOf(values)
    else this.vaultClosedAt = this.clock.now()
    return this.vaultScan ?? NO_SCAN
  }

  /** Building takes long for many or large values, so it is done only when they differ from the last ones. */
  scannerOf(values: readonly SecretValue[]): SecretScanner {
    if (!isDeepStrictEqual(values, this.built.values))
      this.built = { values, scanner: new SecretScanner(values) }
    return this.built.scanner
  }

  /** The vault was written. */
  drop(): void {
    this.vaultScan = null
    this.endBackOff()
  }

  /** The vault was seen open. */
  endBackOff(): void {
    this.vaultClosedAt = Number.NEGATIVE_INFINITY
  }
}
