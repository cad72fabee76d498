import type { SecretValue } from '@pelmoria/contract'
import type { Clock } from '../../core'
import { SecretScanner } from './secret-scanner'

/** A closed vault is asked again only after this time, since every tool call needs the scanner. */
const BACK_OFF_MS = 30_000
const NO_SCAN = new SecretScanner([])

/** Keeps the scanner of the leak check until the vault changes. */
export class ScannerCache {
  private vaultScan: SecretScanner | null = null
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
    if (values) this.vaultScan = new SecretScanner(values)
    else this.vaultClosedAt = this.clock.now()
    return this.vaultScan ?? NO_SCAN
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
